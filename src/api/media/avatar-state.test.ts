import { expect, test } from 'vitest'
import {
  avatarCacheKey,
  avatarErrorMessageKey,
  avatarStateChanged,
  createEmptyAvatarState,
  normalizeAvatarState,
} from './avatar-state'

test('reads an avatar, and nothing that is none', () => {
  const answer = { status: 'pending', generation: 2.7, ref: ' orbel://a ', fileName: 7 }
  expect(normalizeAvatarState(answer)).toEqual({
    ...createEmptyAvatarState(),
    status: 'pending',
    generation: 2,
    ref: 'orbel://a',
  })
  expect(normalizeAvatarState({ status: 'approved' })).toBeNull()
  expect(normalizeAvatarState(null)).toBeNull()
})

test('only another picture or another state of its review counts as a change', () => {
  const avatar = { ...createEmptyAvatarState(), ref: 'orbel://a', generation: 1 }
  expect(avatarCacheKey(avatar)).toBe('orbel://a@1:none')
  expect(avatarStateChanged(avatar, { ...avatar, fileName: 'me.png' })).toBe(false)
  expect(avatarStateChanged(avatar, { ...avatar, pendingRef: 'orbel://b' })).toBe(true)
  expect(avatarStateChanged(avatar, null)).toBe(true)
  expect(avatarStateChanged(null, undefined)).toBe(false)
})

test('every refusal has a text', () => {
  expect(avatarErrorMessageKey('EMPTY_FILE')).toBe('avatar.error.empty')
  expect(avatarErrorMessageKey('toString')).toBe('avatar.error.failed')
  expect(avatarErrorMessageKey(undefined)).toBe('avatar.error.failed')
})
