import type { JsonObject } from '@/foundation/values/json-values'
import { turnPath } from '../chat/cloud-chat-request'
import { type CloudAuth, cloudAuthHeaders } from '../http/client-headers'
import { joinServerUrl } from '../http/server-url'
import { parseTurnEventFrame, splitFrames } from './frames'
import {
  type EngineTurnEvent,
  isTerminalEngineTurnEvent,
  normalizeEngineTurnEvent,
} from './turn-events'

export class CloudTurnStreamHttpError extends Error {
  override readonly name = 'CloudTurnStreamHttpError'

  constructor(readonly status: number) {
    super(`SSE failed (${status})`)
  }
}

export class CloudTurnStreamClosedError extends Error {
  override readonly name = 'CloudTurnStreamClosedError'

  constructor() {
    super('Cloud turn event stream ended without a terminal event.')
  }
}

/**
 * Delivers the events of a running turn that come after `afterSeq`, each once and in order, until
 * the turn's last one. It never reconnects: after an error, at most one, subscribe again from the
 * last event that arrived. Returns the function that ends the subscription.
 */
export function streamCloudTurnEvents(
  auth: CloudAuth,
  turnId: string,
  afterSeq: number,
  onEvent: (event: EngineTurnEvent) => void,
  onError?: (error: unknown) => void,
): () => void {
  const subscription = new AbortController()
  const { signal } = subscription
  let lastSeq = afterSeq

  const deliver = (raw: JsonObject) => {
    const event = normalizeEngineTurnEvent(raw)
    if (!event || signal.aborted) return
    const { seq } = event
    if (seq !== undefined && seq <= lastSeq) return
    lastSeq = seq ?? lastSeq
    onEvent(event)
    if (isTerminalEngineTurnEvent(event)) subscription.abort()
  }

  const deliverFrame = (frame: string) => {
    const events = parseTurnEventFrame(frame)
    for (const event of events === 'turn-over' ? [makeDoneTurnEvent(turnId)] : events)
      deliver(event)
  }

  const read = async () => {
    const url = joinServerUrl(auth.webUrl, turnPath(turnId, `/events?after_seq=${afterSeq}`))
    const headers = cloudAuthHeaders(auth, { Accept: 'text/event-stream' })
    const response = await fetch(url, { headers, cache: 'no-store', signal })
    if (!response.ok) throw new CloudTurnStreamHttpError(response.status)
    if (!response.body) throw new Error('No response body')

    const reader = response.body.pipeThrough(new TextDecoderStream()).getReader()
    let pending = ''
    for (;;) {
      const { done, value } = await reader.read()
      if (done) break
      pending += value
      // Only a line's end ends a frame; searching a large event at each of its pieces takes seconds.
      if (!value.includes('\n')) continue
      const { complete, last } = splitFrames(pending)
      complete.forEach(deliverFrame)
      pending = last
    }
    deliverFrame(pending)
    throw new CloudTurnStreamClosedError()
  }

  read().catch((error: unknown) => {
    if (!signal.aborted) onError?.(error)
  })
  return () => subscription.abort()
}

function makeDoneTurnEvent(turnId: string): JsonObject {
  return {
    type: 'done',
    turnId,
    streamId: turnId,
    sessionId: '',
    messageId: '',
    turnOutcome: 'complete',
  }
}
