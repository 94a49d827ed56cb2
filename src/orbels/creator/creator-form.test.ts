import { expect, test } from 'vitest'
import { normalizeCloudOrbelCatalog } from '@/api/orbels/cloud-orbel-catalog'
import { createInput, formFromCatalog, missingIn, withTrait } from './creator-form'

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

test('what is sent holds only what the server offers', () => {
  const form = { ...formFromCatalog(catalog, 'zh'), name: ' Theo ', skillIds: ['old', 'files'] }
  const input = createInput({ ...form, face: 'portrait' }, catalog, 'Hi', 'zh')
  expect(input).toEqual({
    name: 'Theo',
    avatarId: 'kai',
    soul: 'Be calm.（中）',
    soulTemplateId: 'calm',
    styleTraits: [{ dimensionId: 'humor', value: 50 }],
    skillIds: ['files'],
    previewGreeting: 'Hi',
    locale: 'zh',
    timersEnabled: true,
  })
  expect(createInput(form, catalogWith(false), '', 'en')).toMatchObject({
    avatarId: expect.stringMatching(/^fig1-/),
    timersEnabled: false,
  })
  expect(createInput(form, catalog, '', 'en')).not.toHaveProperty('previewGreeting')
})

test('a catalog in another language changes the proposals, not the name and the face', () => {
  const named = { ...formFromCatalog(catalog, 'en'), name: 'Theo', soul: 'Mine.' }
  expect(formFromCatalog(catalog, 'zh', named)).toMatchObject({
    name: 'Theo',
    figure: named.figure,
    soul: 'Be calm.（中）',
  })
})

test('an orbel needs a name and a soul', () => {
  const form = formFromCatalog(catalog, 'en')
  expect(missingIn({ ...form, name: '  ', soul: '' })).toBe('name')
  expect(missingIn({ ...form, name: 'Theo', soul: ' ' })).toBe('soul')
  expect(missingIn({ ...form, name: 'Theo' })).toBeNull()
})

test('a slider moves its own trait, also one that was not there', () => {
  const warm = { dimensionId: 'warmth', value: 50 }
  const dry = { dimensionId: 'humor', value: 10 }
  expect(withTrait([warm], dry)).toEqual([warm, dry])
  expect(withTrait([warm, dry], { ...warm, value: 90 })).toEqual([{ ...warm, value: 90 }, dry])
})
