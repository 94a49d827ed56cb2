import { expect, test } from 'vitest'
import { normalizeCloudOrbelCatalog, pickCloudOrbelLabel } from './cloud-orbel-catalog'

const label = { en: 'Fox', zh: '狐狸' }
const CATALOG = {
  avatars: [{ id: 'fox', label: { en: 'Fox', zh: '' } }, { id: 'cat' }, { label }],
  soulTemplates: [
    { id: 'calm', label, body: label },
    { id: 'wild', label },
  ],
  styleDimensions: [{ id: 'humor', left: label, right: label }],
  skills: [
    { id: 'search', label, selectable: 1 },
    { id: 'dig', label },
  ],
  capabilities: { timers: { supported: true }, cloudButler: { modelSelection: false } },
  limits: { maxActiveUserOrbels: 0 },
}

test('leaves out what cannot be offered and fills in the rest', () => {
  const catalog = normalizeCloudOrbelCatalog(CATALOG)
  expect(catalog.avatars).toEqual([
    { id: 'fox', color: '#5F5E5A', glyph: 'F', label: { en: 'Fox', zh: 'Fox' } },
  ])
  expect(catalog.soulTemplates.map(({ id }) => id)).toEqual(['calm'])
  expect(catalog.skills.map(({ selectable }) => selectable)).toEqual([true, false])
  expect(catalog.capabilities).toMatchObject({
    timers: { supported: true },
    nap: { supported: false },
    cloudButler: { supported: false, modelSelection: false },
  })
  expect(catalog.limits).toEqual({ maxActiveUserOrbels: 1, cloudButlerDailyTurnLimit: 0 })
  const withoutLimits = normalizeCloudOrbelCatalog({ ...CATALOG, limits: undefined })
  expect(withoutLimits.limits.maxActiveUserOrbels).toBe(20)
})

test('an orbel needs an avatar, a soul and a style', () => {
  expect(() => normalizeCloudOrbelCatalog({ ...CATALOG, styleDimensions: [] })).toThrow(
    'Cloud Orbel catalog missing avatars/templates/styles',
  )
})

test('labels come in the language of the reader, else in the other', () => {
  expect(pickCloudOrbelLabel(label, 'zh')).toBe('狐狸')
  expect(pickCloudOrbelLabel(label, 'fr')).toBe('Fox')
  expect(pickCloudOrbelLabel({ en: ' Fox ', zh: '' }, 'zh')).toBe('Fox')
  expect(pickCloudOrbelLabel(undefined, 'en', 'fox')).toBe('fox')
})
