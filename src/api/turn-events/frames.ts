import { isRecord, type JsonObject, parseJson } from '@/foundation/values/json-values'

const BLANK_LINE = /\r?\n\r?\n/

/** Cuts the text received so far into frames; the last one may still be incomplete. */
export function splitFrames(text: string): { complete: string[]; last: string } {
  const complete = text.split(BLANK_LINE)
  return { complete, last: complete.pop() ?? '' }
}

/**
 * The events of one frame in their order, or "turn-over" when it only says that the turn ended.
 * Besides proper frames this takes several whole events in one frame, each on a line of its own.
 */
export function parseTurnEventFrame(frame: string): JsonObject[] | 'turn-over' {
  let eventName = ''
  const dataLines: string[] = []
  for (const line of frame.split('\n').map((raw) => raw.trim())) {
    if (line.startsWith('event:')) eventName = line.slice('event:'.length).trim()
    if (line.startsWith('data:')) dataLines.push(line.slice('data:'.length).trim())
  }
  if (dataLines.includes('[DONE]')) return 'turn-over'

  const data = dataLines.join('\n').trim()
  if (!data) return ['done', 'complete'].includes(eventName) ? 'turn-over' : []

  const event = readTurnEvent(data, eventName)
  const events = event ? [event] : dataLines.map((line) => readTurnEvent(line))
  return events.filter((known) => known !== undefined)
}

/** `eventName` stands in for a missing type. */
function readTurnEvent(json: string, eventName?: string): JsonObject | undefined {
  const event = parseJson(json)
  if (!isRecord(event)) return undefined
  const type = typeof event.type === 'string' ? event.type : eventName
  return type ? { ...event, type } : undefined
}
