import { asPlainObject, asText, oneOf, parseJson } from '@/foundation/values/json-values'

/** An exchange between two orbels, as the content of a message tells it. */
interface PeerTip {
  /** From: the other orbel wrote to this one. */
  direction: 'from' | 'to'
  orbelId: string
  shortId: string
  name: string
  priority: boolean
  peerMessageId?: string
  /** Null: the other orbel has no chat of its own. */
  homeSessionId?: string | null
}

export const isPeerTipOrigin = (origin?: string) =>
  origin === 'peer-tip-from' || origin === 'peer-tip-to'

/** Older messages between orbels, whose content is plain text. */
export const isPeerMessageOrigin = (origin?: string) =>
  origin === 'peer-message' || origin === 'peer-send'

export const isPeerOrigin = (origin?: string) =>
  isPeerTipOrigin(origin) || isPeerMessageOrigin(origin)

export function parsePeerTip(content: string): PeerTip | null {
  const record = asPlainObject(parseJson(content))
  const direction = oneOf(record?.direction, ['from', 'to'])
  if (record?.v !== 1 || !direction || !record.orbelId || !record.name) return null
  const { homeSessionId } = record
  return {
    direction,
    orbelId: String(record.orbelId),
    shortId: asText(record.shortId) ?? '',
    name: String(record.name),
    priority: Boolean(record.priority),
    peerMessageId: asText(record.peerMessageId),
    homeSessionId: homeSessionId === null ? null : asText(homeSessionId)?.trim() || undefined,
  }
}

/** What others write to an orbel is its own business, unless it is urgent. */
export const isSilentPeerTip = (tip: PeerTip | null) => tip?.direction === 'from' && !tip.priority

export function peerTipLabel({ direction, name }: PeerTip, locale: 'en' | 'zh' = 'zh'): string {
  if (direction === 'from') return locale === 'zh' ? `来自 ${name}` : `Message from ${name}`
  return locale === 'zh' ? `已发消息给${name}` : `Messaged ${name}`
}
