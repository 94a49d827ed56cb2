import { detectProtocolLeaks } from '../markers/protocol-leaks'

const MAX_FIELD_BYTES = 256 * 1024
const MAX_DEBUG_BYTES = 4 * 1024 * 1024
const MAX_LINE_BYTES = 5 * 1024 * 1024
const CUT_MARK = '\n[TRUNCATED]'

/** Something worth knowing when a chat went wrong. Times are ISO texts in UTC. */
export interface DiagnosticEntry {
  timestamp: string
  event: string
  sessionId: string
  level: 'info' | 'warn' | 'error'
  messageId?: string
  modelId?: string
  phase?: string
  summary?: string
  error?: string
  content?: string
  durationMs?: number
  /** Often a JSON document. */
  debugContent?: string
  markers?: string[]
}

const encoder = new TextEncoder()

export function utf8ByteLength(text: string): number {
  return encoder.encode(text).length
}

/** Keeps as many whole characters as fit beside the mark. */
function cutToBytes(text: string | undefined, maxBytes: number): string | undefined {
  if (!text || utf8ByteLength(text) <= maxBytes) return text
  const room = new Uint8Array(Math.max(0, maxBytes - CUT_MARK.length))
  return text.slice(0, encoder.encodeInto(text, room).read) + CUT_MARK
}

const toLine = (entry: DiagnosticEntry) => `${JSON.stringify(entry)}\n`

/** The entry as a line of the log, with texts that are too long cut. */
export function toJsonlLine(entry: DiagnosticEntry): string {
  const { debugContent, ...fields } = {
    ...entry,
    content: cutToBytes(entry.content, MAX_FIELD_BYTES),
    error: cutToBytes(entry.error, MAX_FIELD_BYTES),
    debugContent: cutToBytes(entry.debugContent, MAX_DEBUG_BYTES),
  }
  if (!debugContent) return toLine(fields)
  // JSON may make the text far longer than it is, so its share is found by trying.
  for (let bytes = utf8ByteLength(debugContent); bytes > 1; bytes = Math.floor(bytes / 2)) {
    const line = toLine({ ...fields, debugContent: cutToBytes(debugContent, bytes) })
    if (utf8ByteLength(line) <= MAX_LINE_BYTES) return line
  }
  const notice = '[TRUNCATED: debug entry exceeds the diagnostic log size limit]'
  return toLine({ ...fields, debugContent: notice })
}

export interface AuditedReply {
  sessionId: string
  messageId: string
  modelId: string
  content: string
  /** Of the tool results that the model wrote itself. */
  referencedResultIds: readonly string[]
  /** Of every tool run of the chat. */
  knownToolExecutionIds: readonly string[]
}

/** What to log of a reply in which the model used tool markup of its own. */
export function buildProtocolLeakEntries(
  reply: AuditedReply,
  timestamp = new Date().toISOString(),
): DiagnosticEntry[] {
  const { sessionId, messageId, modelId, referencedResultIds, knownToolExecutionIds } = reply
  const results = referencedResultIds.map((id) =>
    id && knownToolExecutionIds.includes(id)
      ? `orbel-tool-result:replay:${id}`
      : `orbel-tool-result:fabricated:${id || 'no-id'}`,
  )
  return [detectProtocolLeaks(reply.content) ?? [], results]
    .filter((markers) => markers.length > 0)
    .map((markers) => ({
      timestamp,
      event: 'protocol-leak',
      sessionId,
      messageId,
      modelId,
      level: 'warn',
      markers,
    }))
}
