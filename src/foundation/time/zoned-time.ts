import { dateTimeFormatFor } from './intl-formats'

const WALL_CLOCK = {
  hourCycle: 'h23',
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: 'numeric',
  second: 'numeric',
} as const

/** Throws when the zone has no valid name. */
const wallClockFormat = (timeZone: string) => dateTimeFormatFor('en', { ...WALL_CLOCK, timeZone })

/** What the zone's clocks show at the instant, as if it were UTC. */
function wallClock(instant: Date, zone: string): Date {
  const fields = Object.fromEntries(
    wallClockFormat(zone)
      .formatToParts(instant)
      .map((part) => [part.type, Number(part.value)]),
  )
  const { year = 0, month = 1, day = 1, hour, minute, second } = fields
  return new Date(Date.UTC(year, month - 1, day, hour, minute, second))
}

/** Worked out from the clock: older web views cannot name the offset of a zone. */
function offsetMinutes(instant: Date, zone: string): number {
  const utcSeconds = Math.floor(instant.getTime() / 1000)
  return Math.round((wallClock(instant, zone).getTime() / 1000 - utcSeconds) / 60)
}

function isValidTimeZone(zone: string): boolean {
  try {
    wallClockFormat(zone)
    return true
  } catch {
    return false
  }
}

/** Some web views give no zone, or a name that they do not accept themselves. */
export function localTimeZone(): string {
  const { timeZone } = new Intl.DateTimeFormat().resolvedOptions()
  return timeZone && isValidTimeZone(timeZone) ? timeZone : 'UTC'
}

/** The zone of a setting, or the device's when it names none, with its offset from UTC. */
export function resolveTimezoneOffset(
  zone: string | null | undefined,
  instant = new Date(),
): { tz: string; tzOffsetMinutes: number } {
  const named = zone?.trim()
  const tz = named && isValidTimeZone(named) ? named : localTimeZone()
  return { tz, tzOffsetMinutes: offsetMinutes(instant, tz) }
}

/** The local date and time, for example 2026-10-06T10:04:09, and the offset, for example +08:00. */
export function zonedIsoTime(instant: Date, zone: string): { local: string; offset: string } {
  const minutes = offsetMinutes(instant, zone)
  const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, '0')
  const size = Math.abs(minutes)
  return {
    local: wallClock(instant, zone).toISOString().slice(0, 19),
    offset: `${minutes < 0 ? '-' : '+'}${twoDigits(size / 60)}:${twoDigits(size % 60)}`,
  }
}
