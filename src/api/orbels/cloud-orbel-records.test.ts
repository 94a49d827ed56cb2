import { expect, test } from 'vitest'
import { createEmptyAvatarState } from '../media/avatar-state'
import { allowsChatModelSelection, normalizeCloudOrbelRecord } from './cloud-orbel-records'
import { resolveCloudOrbelAvatarDisplay } from './orbel-avatar-display'

const ORBEL = { id: 'o1', name: 'Ada', homeSessionId: 'h1' }
const PICTURE = { ...createEmptyAvatarState(), ref: 'orbel://picture' }

test.each([
  [null, 'not an object'],
  [{ ...ORBEL, id: ' ' }, 'missing id'],
  [{ ...ORBEL, name: 7 }, 'missing name'],
  [{ ...ORBEL, homeSessionId: '' }, 'missing homeSessionId'],
])('%j is no orbel: %s', (value, reason) => {
  expect(normalizeCloudOrbelRecord(value)).toBe(reason)
})

test('fills in what a sparse record leaves open', () => {
  const record = normalizeCloudOrbelRecord({
    ...ORBEL,
    homeSessionId: undefined,
    status: 'archived',
    avatarId: ' NOVA ',
    skillIds: ['search', ' ', 3],
    styleTraits: [{ dimensionId: 'humor', value: 'much' }, { value: 3 }],
    cloneSeq: -2,
    createdAt: '2027-01-08T00:00:00Z',
  })
  expect(record).toEqual({
    id: 'o1',
    name: 'Ada',
    host: 'cloud',
    kind: 'user',
    status: 'archived',
    avatarId: 'nova',
    avatar: null,
    skillIds: ['search'],
    styleTraits: [{ dimensionId: 'humor', value: 50 }],
    homeSessionId: '',
    dreamingEnabled: true,
    timersEnabled: false,
    cloneSeq: 0,
    builtinKey: null,
    modelSelection: true,
    memoryActivity: null,
    createdAt: '2027-01-08T00:00:00Z',
    updatedAt: '2027-01-08T00:00:00Z',
  })
})

test.each([
  [undefined, { mode: 'custom', avatarId: 'fox', ref: 'orbel://picture', builtinImageUrl: null }],
  [
    { mode: 'builtin', ref: null },
    { mode: 'builtin', avatarId: 'fox', ref: null },
  ],
  [{ ref: ' orbel://new ' }, { mode: 'custom', avatarId: 'fox', ref: 'orbel://new' }],
])('an uploaded picture and the display %j', (display, expected) => {
  const record = normalizeCloudOrbelRecord({ ...ORBEL, avatarId: 'fox', avatar: PICTURE, display })
  expect(record).toHaveProperty('display', expected)
})

test('what is drawn for an orbel', () => {
  const builtin = { mode: 'builtin', avatarId: 'fox', ref: null } as const
  const imageUrl = 'https://orbel.example/fox.png'
  expect(resolveCloudOrbelAvatarDisplay({ avatarId: 'cat', display: builtin }, imageUrl)).toEqual({
    ...builtin,
    builtinImageUrl: imageUrl,
  })
  expect(resolveCloudOrbelAvatarDisplay({ avatar: PICTURE })).toMatchObject({
    mode: 'custom',
    ref: 'orbel://picture',
  })
  const removed = resolveCloudOrbelAvatarDisplay({ display: builtin, avatar: PICTURE })
  expect(removed).toMatchObject({ mode: 'builtin', ref: null })
  expect(resolveCloudOrbelAvatarDisplay({})).toMatchObject({ mode: 'builtin', avatarId: 'nova' })
})

test('the chat decides on the choice of a model before its orbel', () => {
  expect(allowsChatModelSelection({ modelSelection: true }, { modelSelection: false })).toBe(true)
  expect(allowsChatModelSelection({}, { modelSelection: false })).toBe(false)
  expect(allowsChatModelSelection(null, null)).toBe(true)
})
