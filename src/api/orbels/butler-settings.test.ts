import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '../http/fetch.stub'
import {
  fetchButlerSettings,
  normalizeButlerSettings,
  patchButlerSettings,
} from './butler-settings'

afterEach(() => vi.unstubAllGlobals())

test.each([
  [{}, undefined, 'light', true],
  [{ observeLevel: 'off' }, undefined, 'off', false],
  [{ observeLevel: 'deep', inspectDevices: false }, undefined, 'deep', false],
  [{ observeLevel: 'total' }, false, 'light', false],
])('with %j, and devices allowed %s', (settings, enabled, observeLevel, inspected) => {
  const answer = { settings, limits: { deviceInspection: { enabled, intervalHours: 0.5 } } }
  expect(normalizeButlerSettings(answer)).toMatchObject({
    settings: { observeLevel },
    limits: { deviceInspection: { enabled: inspected, intervalHours: 0.5, turnThreshold: 20 } },
  })
})

test('settings that do not exist can be read but not changed', async () => {
  answerFetch([404], [404], [400, { error: 'Unknown level', code: 'BAD_LEVEL' }])
  expect(await fetchButlerSettings(TEST_AUTH)).toBeNull()
  const change = () => patchButlerSettings(TEST_AUTH, { inspectDevices: false })
  await expect(change()).rejects.toMatchObject({ name: 'CloudButlerSettingsError', status: 404 })
  await expect(change()).rejects.toMatchObject({ message: 'Unknown level', code: 'BAD_LEVEL' })
})
