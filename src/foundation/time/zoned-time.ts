import type { ChatMessage } from '../records/chat-records'
import { dateTimeFormat } from './intl-formats'

export const TIME_NOW_TOOL_NAME = 'time.now'

export const TIME_NOW_TOOL_DESCRIPTION =
  'Current date and time in the user’s timezone, with weekday. User messages already carry a ' +
  '[sent …] stamp; call this only when you need the time now, e.g. deep into a long task or before ' +
  'setting a deadline or timer.'

/** Goes to the end of the system prompt of local chats. */
export const TIME_PROMPT_SECTION =
  '\n\n# Time\nEach user message ends with a stamp like ' +
  '`[sent 2026-10-06T10:04+08:00 Asia/Shanghai]`: when the user sent it, in the timezone to use for ' +
  'dates and times. The stamp is metadata — do not repeat it. The newest stamp is the start of this ' +
  'turn; call time.now when you need the exact current time (long tasks, deadlines, timers).'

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
const wallClockFormat = (timeZone: string) => dateTimeFormat('en', { ...WALL_CLOCK, timeZone })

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
function localTimeZone(): string {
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
function zonedIsoTime(instant: Date, zone: string): { local: string; offset: string } {
  const minutes = offsetMinutes(instant, zone)
  const twoDigits = (value: number) => String(Math.floor(value)).padStart(2, '0')
  const size = Math.abs(minutes)
  return {
    local: wallClock(instant, zone).toISOString().slice(0, 19),
    offset: `${minutes < 0 ? '-' : '+'}${twoDigits(size / 60)}:${twoDigits(size % 60)}`,
  }
}

function formatSentStamp(time: string, zone: string): string | null {
  const instant = new Date(time)
  if (Number.isNaN(instant.getTime())) return null
  const { local, offset } = zonedIsoTime(instant, zone)
  return `[sent ${local.slice(0, 16)}${offset} ${zone}]`
}

/** Tells the model when each user message was sent. Summaries of compacted history get no stamp. */
export function stampUserMessages(
  messages: readonly ChatMessage[],
  zone = localTimeZone(),
): ChatMessage[] {
  return messages.map((message) => {
    if (message.role !== 'user' || message.id.startsWith('compaction-')) return message
    const stamp = formatSentStamp(message.createdAt, zone)
    if (!stamp) return message
    return { ...message, content: message.content ? `${message.content}\n\n${stamp}` : stamp }
  })
}

/** The answer of the time tool: `text` for the model, `summary` for the chat. */
export function timeNowResult(
  instant = new Date(),
  zone = localTimeZone(),
): { text: string; summary: string } {
  const { local, offset } = zonedIsoTime(instant, zone)
  const weekday = dateTimeFormat('en', { weekday: 'long', timeZone: zone }).format(instant)
  return {
    text: `${local}${offset} (${weekday}, ${zone})`,
    summary: `当前时间 ${local.slice(0, 16).replace('T', ' ')}`,
  }
}
