import type { ChatMessage, FreeChatCut } from '@/foundation/records/chat-records'
import { toEpochMs } from '@/foundation/records/session-times'
import { isEmptyInterruptedReply } from './reply-debt'

/** A message of any chat, as far as its place depends on it. */
type PlacedMessage = Pick<
  ChatMessage,
  | 'id'
  | 'role'
  | 'content'
  | 'createdAt'
  | 'finishTime'
  | 'turnOutcome'
  | 'ordinal'
  | 'replyToMessageIds'
  | 'clientDelivery'
>

/** A reply counts from its end; one that was cut short from where it began. */
function messageTime(message: PlacedMessage): number {
  const isFinishedReply = message.role === 'assistant' && message.turnOutcome !== 'interrupted'
  return toEpochMs((isFinishedReply && message.finishTime) || message.createdAt)
}

function compareMessagesByTime(a: PlacedMessage, b: PlacedMessage): number {
  const byOrdinal = a.ordinal !== undefined && b.ordinal !== undefined ? a.ordinal - b.ordinal : 0
  const byRole = Number(b.role === 'user') - Number(a.role === 'user')
  const byId = a.id < b.id ? -1 : Number(a.id > b.id)
  return messageTime(a) - messageTime(b) || byOrdinal || byRole || byId
}

/** The message that a reply to several stands under: the newest that is there. */
function latestMessageIdAmong(ids: readonly string[], byId: ReadonlyMap<string, PlacedMessage>) {
  const present = ids.flatMap((id) => byId.get(id) ?? [])
  const latest = present.reduce<PlacedMessage | undefined>(
    (best, message) => (best && messageTime(best) > messageTime(message) ? best : message),
    undefined,
  )
  return latest?.id ?? ids.at(-1)
}

/** Puts each reply right after the user message that it answers. */
function groupRepliesUnderUserMessages<Message extends PlacedMessage>(
  messages: readonly Message[],
): Message[] {
  const byId = new Map(messages.map((message) => [message.id, message]))
  const groups = new Map<string, Message[]>()
  const attached = new Set<Message>()
  for (const message of messages) {
    if (message.role !== 'assistant') continue
    const target = latestMessageIdAmong(message.replyToMessageIds ?? [], byId)
    if (target === undefined) continue
    attached.add(message)
    groups.set(target, [...(groups.get(target) ?? []), message])
  }
  for (const group of groups.values()) group.sort(compareMessagesByTime)

  const ordered = messages.flatMap((message) => {
    if (attached.has(message)) return []
    if (message.role !== 'user') return message
    const replies = groups.get(message.id) ?? []
    groups.delete(message.id)
    return [message, ...replies]
  })
  return [...ordered, ...[...groups.values()].flat()]
}

/**
 * The order in which a stretch of free chat is shown: by time, then the running reply. A message on
 * its way gets its time from the server when it arrives, as those before it did. One that has failed
 * stands last: the user has to see to it, and above a long reply it would be out of sight.
 */
function orderMessagesForDisplay<Message extends PlacedMessage>(
  messages: readonly Message[],
  streamingAssistantId?: string | null,
  { pairReorder = false } = {},
): Message[] {
  const shown = messages.filter((message) => !isEmptyInterruptedReply(message))
  const streaming = shown.filter((message) => message.id === streamingAssistantId)
  const unsent = (delivery: ChatMessage['clientDelivery']) =>
    shown.filter(({ clientDelivery }) => clientDelivery === delivery)
  const settled = shown.filter(
    (message) => message.id !== streamingAssistantId && !message.clientDelivery,
  )
  const ordered = pairReorder
    ? groupRepliesUnderUserMessages(settled)
    : settled.sort(compareMessagesByTime)
  return [...ordered, ...unsent('sending'), ...streaming, ...unsent('failed')]
}

/** For every message, whether free chat was on where it stands. */
function freeChatStates(
  messages: readonly Pick<PlacedMessage, 'id' | 'createdAt'>[],
  cuts: readonly FreeChatCut[],
  sessionFreeChat: boolean,
): boolean[] {
  if (cuts.length === 0) return messages.map(() => sessionFreeChat)
  const positions = new Map(messages.map((message, index) => [message.id, index]))
  return messages.map((message, index) =>
    cuts.reduce((state, cut) => {
      const position = cut.afterMessageId ? positions.get(cut.afterMessageId) : -1
      const isAfter =
        position === undefined
          ? toEpochMs(message.createdAt) >= toEpochMs(cut.at)
          : index > position
      return isAfter ? cut.freeChat : state
    }, false),
  )
}

export interface FreeChatOrderOptions {
  cuts?: readonly FreeChatCut[]
  sessionFreeChat?: boolean
  streamingAssistantId?: string | null
  pairReorder?: boolean
}

/** The order in which a chat is shown that was free at times. */
export function orderFreeChatMessages<Message extends PlacedMessage>(
  messages: readonly Message[],
  { cuts = [], sessionFreeChat = false, streamingAssistantId, pairReorder }: FreeChatOrderOptions,
): Message[] {
  const states = freeChatStates(messages, cuts, sessionFreeChat)
  const stretches: { isFree: boolean; messages: Message[] }[] = []
  messages.forEach((message, index) => {
    if (isEmptyInterruptedReply(message)) return
    const isFree = states[index] ?? false
    const stretch = stretches.at(-1)
    if (stretch?.isFree === isFree) stretch.messages.push(message)
    else stretches.push({ isFree, messages: [message] })
  })
  return stretches.flatMap((stretch) =>
    stretch.isFree
      ? orderMessagesForDisplay(stretch.messages, streamingAssistantId, { pairReorder })
      : stretch.messages,
  )
}
