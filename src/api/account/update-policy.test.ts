import { expect, test } from 'vitest'
import {
  buildUpdateCheckUrl,
  isClientVersionBlocked,
  normalizeUpdateCheck,
  normalizeVersionPolicy,
} from './update-policy'

const POLICY = { level: 'blocked', minVersion: ' 0.34.0 ', title: 'Too old', message: 'Update.' }

test('a version policy counts only when it can be shown', () => {
  expect(normalizeVersionPolicy({ ...POLICY, currentVersion: null })).toEqual({
    ...POLICY,
    minVersion: '0.34.0',
  })
  expect(normalizeVersionPolicy({ ...POLICY, message: ' ' })).toBeNull()
  expect(normalizeVersionPolicy({ ...POLICY, level: 'optional' })).toBeNull()
})

test('tells a blocked version from other refusals', () => {
  const code = 'CLIENT_VERSION_BLOCKED'
  expect(isClientVersionBlocked({ code, versionPolicy: POLICY })).toBe(true)
  expect(isClientVersionBlocked({ code, versionPolicy: { level: 'recommended' } })).toBe(false)
  expect(isClientVersionBlocked({ code: 'AUTH_EXPIRED', versionPolicy: POLICY })).toBe(false)
})

test('asks for updates with what is known of the device', () => {
  const query = { version: '0.34.0', platform: 'ios', deviceId: 'd 1', client: 'mobile' }
  expect(buildUpdateCheckUrl('https://orbel.example//', query)).toBe(
    'https://orbel.example/api/client/updates/check?platform=ios&version=0.34.0&client=mobile&deviceId=d+1',
  )
})

test('reads an update, with a title and level where the server gives none', () => {
  const update = {
    version: ' v1.4.2 ',
    level: 'urgent',
    releaseNotes: ['Faster', ' ', { note: ' Quieter ' }],
    autoRestart: 'now',
    artifacts: { appimage: 'https://orbel.example/app' },
  }
  expect(normalizeUpdateCheck({ update })).toEqual({
    update: {
      version: '1.4.2',
      level: 'available',
      title: 'Update to v1.4.2',
      releaseNotes: 'Faster\nQuieter',
      artifacts: { appImage: 'https://orbel.example/app' },
    },
  })
})

test.each([[null], [{}], [{ update: null }], [{ update: { version: ' ' } }]])(
  'finds no update in %j',
  (answer) => expect(normalizeUpdateCheck(answer)).toEqual({ update: null }),
)
