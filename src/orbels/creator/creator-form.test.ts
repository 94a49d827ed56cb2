/*
 * Checks the pure functions behind the creator form against a small catalog with one avatar, one
 * soul template, one style dimension, and two skills of which one can be selected. The tests start
 * from the same proposed draft and spread it into variants, so it must stay unchanged.
 */
import { expect, test } from 'vitest'
import { normalizeCloudOrbelCatalog } from '@/api/orbels/cloud-orbel-catalog'
import { createInput, draftFrom, missingIn, withTrait } from './creator-form'

/**
 * The two languages differ visibly, so a test can tell which one was picked.
 */
const text = (en: string) => ({ en, zh: `${en}（中）` })
const catalogWith = (timers: boolean) =>
  normalizeCloudOrbelCatalog({
    avatars: [{ id: 'kai', label: text('Kai') }],
    soulTemplates: [{ id: 'calm', label: text('Calm'), body: text('Be calm.') }],
    styleDimensions: [{ id: 'humor', left: text('Dry'), right: text('Funny') }],
    skills: [
      { id: 'files', label: text('Files'), selectable: true },
      { id: 'desktop', label: text('Desktop'), selectable: false },
    ],
    capabilities: { timers: { supported: timers } },
  })
const catalog = catalogWith(true)

const proposed = draftFrom(catalog, 'en', null)

test('what is sent holds only what the server offers', () => {
  // 'old' is not in the catalog, so it must be dropped, and the spaces around the name must go.
  const draft = { ...proposed, name: ' Theo ', skillIds: ['old', 'files'] }
  // The soul stays English although the locale is 'zh': only the greeting is written at sending,
  // the soul goes as it stands in the draft.
  expect(createInput({ ...draft, face: 'portrait' }, 'zh')).toEqual({
    name: 'Theo',
    avatarId: 'kai',
    soul: 'Be calm.',
    soulTemplateId: 'calm',
    styleTraits: [{ dimensionId: 'humor', value: 50 }],
    skillIds: ['files'],
    previewGreeting: '你好，我是Theo。',
    locale: 'zh',
    timersEnabled: true,
  })
  // The draft still asks for timers, but a server without them turns the answer to false.
  expect(createInput({ ...draft, catalog: catalogWith(false) }, 'en')).toMatchObject({
    avatarId: expect.stringMatching(/^fig1-/),
    previewGreeting: "Hi, I'm Theo.",
    timersEnabled: false,
  })
})

test('another catalog or language changes what was proposed, not what the user wrote', () => {
  const named = { ...proposed, name: 'Theo', portraitId: 'gone' }
  // The unknown portrait gives way to the first avatar, and the untouched template text changes
  // language. The name and the figure stay.
  expect(draftFrom(catalog, 'zh', named)).toEqual({
    ...named,
    portraitId: 'kai',
    soul: 'Be calm.（中）',
  })
  // This text matches no body of the template, so the change to 'zh' leaves it alone.
  const written = { ...proposed, soul: 'Mine.' }
  expect(draftFrom(catalog, 'zh', written)).toEqual(written)
})

test('an orbel needs a name and a soul', () => {
  // Both are blank here, and the name is reported first.
  expect(missingIn({ ...proposed, name: '  ', soul: '' })).toBe('name')
  expect(missingIn({ ...proposed, name: 'Theo', soul: ' ' })).toBe('soul')
  expect(missingIn({ ...proposed, name: 'Theo' })).toBeNull()
})

test('a slider moves its own trait, also one that was not there', () => {
  const warm = { dimensionId: 'warmth', value: 50 }
  const dry = { dimensionId: 'humor', value: 10 }
  // A new trait goes to the end; a known one, as below, is replaced in its place.
  expect(withTrait([warm], dry)).toEqual([warm, dry])
  expect(withTrait([warm, dry], { ...warm, value: 90 })).toEqual([{ ...warm, value: 90 }, dry])
})
