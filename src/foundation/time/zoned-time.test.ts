import { expect, test } from 'vitest'
import { resolveTimezoneOffset } from './zoned-time'

test('a zone keeps its summer time, and an unknown one gives way to the device', () => {
  const summer = new Date('2026-07-01T12:00:00Z')
  const winter = new Date('2026-01-01T12:00:00Z')
  const zone = ' Europe/Berlin '
  expect(resolveTimezoneOffset(zone, summer)).toEqual({ tz: 'Europe/Berlin', tzOffsetMinutes: 120 })
  expect(resolveTimezoneOffset(zone, winter).tzOffsetMinutes).toBe(60)
  expect(resolveTimezoneOffset('Mars/Olympus', summer)).toEqual({
    tz: Intl.DateTimeFormat().resolvedOptions().timeZone,
    tzOffsetMinutes: 0 - summer.getTimezoneOffset(),
  })
})
