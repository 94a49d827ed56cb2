import type { ChatMessage } from '../records/chat-records'
import { dateTimeFormatFor } from '../time/intl-formats'
import { localTimeZone, zonedIsoTime } from '../time/zoned-time'

export const TIME_NOW_TOOL_NAME = 'time.now'

export const TIME_NOW_TOOL_DESCRIPTION =
  'Current date and time in the user’s timezone, with weekday. User messages already carry a ' +
  '[sent …] stamp; call this only when you need the time now, e.g. deep into a long task or before ' +
  'setting a deadline or timer.'

/** Goes to the end of a system prompt where the messages are stamped. */
export const TIME_PROMPT_SECTION =
  '\n\n# Time\nEach user message ends with a stamp like ' +
  '`[sent 2026-10-06T10:04+08:00 Asia/Shanghai]`: when the user sent it, in the timezone to use for ' +
  'dates and times. The stamp is metadata — do not repeat it. The newest stamp is the start of this ' +
  'turn; call time.now when you need the exact current time (long tasks, deadlines, timers).'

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
  const weekday = dateTimeFormatFor('en', { weekday: 'long', timeZone: zone }).format(instant)
  return {
    text: `${local}${offset} (${weekday}, ${zone})`,
    summary: `当前时间 ${local.slice(0, 16).replace('T', ' ')}`,
  }
}
