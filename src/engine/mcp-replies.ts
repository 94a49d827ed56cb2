import { isRecord, parseJson } from '@/foundation/values/json-values'

function readMessage(message: unknown): unknown {
  if (!isRecord(message)) return message
  const { error } = message
  if (error) {
    const text = isRecord(error) && typeof error.message === 'string' ? error.message : ''
    throw new Error(`MCP error: ${text || JSON.stringify(error)}`)
  }
  return 'result' in message ? message.result : message
}

/** The first message of an event stream that can be read. */
function findStreamedMessage(body: string): unknown {
  for (const line of body.split(/\r?\n/)) {
    const message = line.startsWith('data:') ? parseJson(line.slice(5)) : undefined
    if (message !== undefined) return message
  }
  return undefined
}

/** The result in an answer's body, which may be JSON or an event stream whatever its type says. */
export function readMcpReply(contentType: string, body: string): unknown {
  if (contentType.includes('text/event-stream')) {
    return readMessage(findStreamedMessage(body) ?? null)
  }
  const message = parseJson(body) ?? findStreamedMessage(body)
  return readMessage(message === undefined ? JSON.parse(body) : message)
}
