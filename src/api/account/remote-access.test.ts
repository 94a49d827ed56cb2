/*
 * Pins down which forms of the remote-access flag are understood and which place wins when several
 * hold one.
 */
import { expect, test } from 'vitest'
import { resolveAllowRemoteAccess } from './remote-access'

// 'perhaps' can't be read, so the search goes on to `device`, whose 0 means false.
test.each([
  [{ user: { features: { allowRemoteAccess: '0' } } }, false],
  [{ allowRemoteAccess: { enabled: 1 } }, true],
  [{ allowRemoteAccess: null, allow_remote_access: 'true' }, true],
  [{ allowRemoteAccess: true, user: { allowRemoteAccess: false } }, true],
  [{ allowRemoteAccess: 'perhaps', device: { allow_remote_access: 0 } }, false],
  [{ account: {} }, null],
  ['1', true],
  [undefined, null],
])('remote access of %j: %s', (answer, expected) => {
  expect(resolveAllowRemoteAccess(answer)).toBe(expected)
})
