import { asList, isRecord, type JsonObject, parseJson } from '@/foundation/values/json-values'

/** Some endpoints say that the model is done, and then leave the line open. */
const END_AFTER_FINISH_MS = 3_000

/**
 * Reads what an endpoint answers, and gives it as the pieces of a stream whichever form it has: events,
 * the whole answer at once, or a failure in the place of either, which becomes a piece with `error`.
 * A piece without choices may be no more than a sign of life. Fails when the answer breaks off.
 */
export async function* readAnswer(
  body: ReadableStream<Uint8Array>,
  onBytes = () => {},
): AsyncGenerator<JsonObject> {
  const reader = body.getReader()
  const decoder = new TextDecoder()
  const answer = new AnswerText()
  let hangingUp: ReturnType<typeof setTimeout> | undefined
  try {
    for (let isOver = false; !isOver; ) {
      const { done, value } = await reader.read().catch((error) => {
        // A line that is cut when all was said loses nothing.
        if (!answer.isComplete) throw brokenOff(error)
        return { done: true, value: undefined }
      })
      onBytes()
      const pieces = answer.take(decoder.decode(value, { stream: !done }))
      if (done) pieces.push(...answer.end())
      yield* pieces
      isOver = done || answer.hasEnded
      if (answer.isComplete && pieces.some(({ choices }) => asList(choices).length > 0)) {
        clearTimeout(hangingUp)
        // A read that waits then finds the end.
        hangingUp = setTimeout(() => void reader.cancel().catch(() => {}), END_AFTER_FINISH_MS)
      }
    }
  } finally {
    clearTimeout(hangingUp)
    reader.cancel().catch(() => {})
  }
  if (!answer.isComplete) {
    throw new Error('The model stream disconnected prematurely without a completion marker.')
  }
}

/** Each web view words a broken connection in its own way. */
const brokenOff = (cause: unknown) =>
  new Error('Network error: the connection broke off during the reply.', { cause })

const EVENT_LINE = /^(data|event|id|retry|):/

/** The text of an answer, read line by line as it comes in. */
class AnswerText {
  /** The model has said why it ended, or the stream that it did. */
  isComplete = false
  /** Nothing comes any more. */
  hasEnded = false
  /** What has arrived of the line that is coming in. */
  private line = ''
  /** Until an event comes: the lines may be the whole answer. */
  private wholeLines: string[] | null = []
  private event = ''
  /** Data that makes no sense by itself: it may go on in the next line. */
  private openData: string[] = []

  take(text: string): JsonObject[] {
    const [rest = '', ...nextLines] = text.split('\n')
    this.line += rest
    const pieces: JsonObject[] = []
    for (const next of nextLines) {
      pieces.push(...this.readLine(this.line))
      this.line = next
    }
    return pieces
  }

  /** Not every endpoint ends its last event. */
  end(): JsonObject[] {
    const pieces = this.take('\n\n')
    const whole = parseJson(this.wholeLines?.join('\n') ?? '')
    if (whole === undefined) return pieces
    if (!isRecord(whole) || !whole.choices) return [asFailure(whole)]
    this.isComplete = true
    return this.read(whole)
  }

  private readLine(line: string): JsonObject[] {
    if (this.hasEnded) return []
    if (!line.trim()) return this.endEvent()
    const field = EVENT_LINE.exec(line)
    if (!field) {
      this.wholeLines?.push(line)
      return []
    }
    const value = line.slice(field[0].length).trim()
    if (field[1] === '') return [{ choices: [] }]
    if (field[1] === 'event') this.event = value
    if (field[1] !== 'data') return []
    this.wholeLines = null
    if (value === '[DONE]') {
      this.isComplete = this.hasEnded = true
      return []
    }
    const data = parseJson(value)
    if (typeof data === 'object') return this.read(data)
    this.openData.push(value)
    return []
  }

  private endEvent(): JsonObject[] {
    const text = this.openData.join('\n')
    const data = parseJson(text) ?? (this.event === 'error' && text)
    const pieces = data ? this.read(data) : []
    this.event = ''
    this.openData = []
    return pieces
  }

  private read(data: unknown): JsonObject[] {
    if (this.event === 'error' || tellsFailure(data)) return [asFailure(data)]
    if (!isRecord(data)) return []
    const choices = asList(data.choices).filter(isRecord).map(asStreamed)
    this.isComplete ||= choices.some((choice) => choice.finish_reason)
    return [{ ...data, choices }]
  }
}

const asFailure = (data: unknown): JsonObject =>
  isRecord(data) && data.error ? data : { error: data }

/** Providers put a failure under names of their own, or into a list. */
function tellsFailure(data: unknown): boolean {
  if (Array.isArray(data)) return data.some(tellsFailure)
  if (!isRecord(data)) return false
  return Boolean(data.error || (!data.choices && (data.errors || data.detail)))
}

/** A choice of an answer that came whole: its message is all that a stream would have added. */
function asStreamed({ message, ...choice }: JsonObject): JsonObject {
  if (choice.delta || !isRecord(message)) return choice
  const calls = asList(message.tool_calls).filter(isRecord)
  const tool_calls = calls.map((call, index) => ({ ...call, index }))
  return { ...choice, delta: { ...message, tool_calls } }
}
