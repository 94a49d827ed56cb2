import {
  asPlainObject,
  asText,
  finiteNumber,
  type JsonObject,
} from '@/foundation/values/json-values'
import type { BridgeError } from '../service/client-error'

/** What a page sends to the app. */
type PageMessage =
  | { type: 'ready' }
  | { type: 'error'; text: string }
  | { type: 'call'; id: number; method: string; params: JsonObject }

/** What the app sends to a page. */
export type AppMessage =
  | { type: 'result'; id: number; value: unknown }
  | { type: 'result'; id: number; error: BridgeError }
  | { type: 'event'; id: number; event: unknown }
  | { type: 'lifecycle'; event: 'show' }

/** Every message, both ways, also carries the token of its page load. */
export type MiniprogBridgeMessage = { __orbel: string } & AppMessage

/** Anybody can write anything here: what doesn't fit is no message. */
export function readPageMessage(data: unknown, token: string): PageMessage | undefined {
  const message = asPlainObject(data)
  if (!message || message.__orbel !== token) return undefined
  if (message.type === 'ready') return { type: 'ready' }
  if (message.type === 'error') {
    const where = asText(message.where) || 'error'
    return { type: 'error', text: `${where}: ${asText(message.message) ?? ''}` }
  }
  const id = finiteNumber(message.id)
  const method = asText(message.method)
  if (message.type !== 'call' || id === undefined || method === undefined) return undefined
  return { type: 'call', id, method, params: asPlainObject(message.params) ?? {} }
}
