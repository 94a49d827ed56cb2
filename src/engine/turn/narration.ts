import type { NarrationPolicy } from '@/foundation/records/chat-records'
import { oneOf } from '@/foundation/values/json-values'

/** How a reply reaches its reader. "buffer-complete" is left to the host; the turn streams as ever. */
export type DeliveryMode = 'stream-live' | 'buffer-complete' | 'flush-chunks'

const DEFAULT_NARRATION_POLICY = 'discard-short'
const DEFAULT_DELIVERY_MODE = 'stream-live'
const DISCARD_SHORT_BODY_CHARS = 120
const KEPT_BODY_LINES = 4

const HEADING = /^#{1,6}\s/m
const TABLE_HEADER = /\|.+\|[\r\n]+\s*\|[-:| ]*\|/

export function normalizeNarrationPolicy(value: unknown): NarrationPolicy {
  return oneOf(value, ['accumulate', 'discard-short', 'discard']) ?? DEFAULT_NARRATION_POLICY
}

export function normalizeDeliveryMode(value: unknown): DeliveryMode {
  const modes = ['stream-live', 'buffer-complete', 'flush-chunks'] as const
  return oneOf(value, modes) ?? DEFAULT_DELIVERY_MODE
}

/** What a reader sees of a text that a model has just written: nothing of its reasoning. */
export function visibleBodyFromScratch(text = ''): string {
  const withoutThinking = text.replace(/<think>[\s\S]*?<\/think>/gi, '')
  const openAt = withoutThinking.lastIndexOf('<think>')
  return (openAt < 0 ? withoutThinking : withoutThinking.slice(0, openAt)).trim()
}

/** Whether text that a model wrote before it called tools stays in the reply. */
export function shouldCommitIterationScratch(
  text: string,
  policy: NarrationPolicy = DEFAULT_NARRATION_POLICY,
): boolean {
  if (policy !== 'discard-short') return policy === 'accumulate'
  const body = visibleBodyFromScratch(text)
  const lines = body.split('\n').filter((line) => line.trim())
  return (
    body.length >= DISCARD_SHORT_BODY_CHARS ||
    lines.length >= KEPT_BODY_LINES ||
    HEADING.test(body) ||
    TABLE_HEADER.test(body)
  )
}

/** Whether the reply goes on in a new message after this text. */
export function shouldFlushDeliveryChunk(
  text: string,
  mode: DeliveryMode = DEFAULT_DELIVERY_MODE,
): boolean {
  return mode === 'flush-chunks' && visibleBodyFromScratch(text) !== ''
}
