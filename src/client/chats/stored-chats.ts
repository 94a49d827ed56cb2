import { trimTranscriptWindow } from '@/api/chat/transcript-merge'
import { readStoredChat, type StoredChat } from '@/foundation/records/chat-reader'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import type { ReceivedMessage } from '@/foundation/records/message-reader'
import { listOf } from '@/foundation/values/record-reader'
import { newChatSession } from './new-session'
import { failRunningTools } from './own-messages'

/** The server has the older ones of a cloud chat. */
export const STORED_CLOUD_ROWS = 200

/** The chats of the sessions file, put right where the last run was cut off. */
export function readStoredSessions(text: string): ChatSession[] {
  const chats = listOf(readStoredChat)(JSON.parse(text))
  if (!chats) throw new Error('sessions.json is not an array')
  return chats.map(restoreSession)
}

function restoreSession({ messages, cloudTranscript, ...fields }: StoredChat): ChatSession {
  const session = newChatSession(fields)
  session.messages = messages?.map(wholeMessage) ?? []
  if (messages && cloudTranscript) session.cloudTranscript = cloudTranscript
  Object.assign(session, newestRows(session))
  session.messages = failUnsentMessages(session.messages)
  if (!session.cloudChat) endCutOffReply(session)
  return session
}

function newestRows({
  messages,
  cloudTranscript,
}: ChatSession): Pick<ChatSession, 'messages' | 'cloudTranscript'> {
  if (!cloudTranscript) return { messages }
  const { rows, cursor } = trimTranscriptWindow(messages, cloudTranscript, STORED_CLOUD_ROWS)
  return { messages: rows, cloudTranscript: cursor }
}

const wholeMessage = (message: ReceivedMessage): ChatMessage => ({
  role: 'user',
  content: '',
  createdAt: '',
  ...message,
})

/** Whoever sends a message shows an empty reply to it at once. No such reply is to come now. */
function failUnsentMessages(messages: ChatMessage[]): ChatMessage[] {
  const isAwaitedReply = ({ role, content, ordinal }: ChatMessage, index: number) =>
    role === 'assistant' &&
    !content &&
    ordinal === undefined &&
    messages[index - 1]?.clientDelivery === 'sending'
  const kept = messages.filter((message, index) => !isAwaitedReply(message, index))
  for (const message of kept) {
    if (message.clientDelivery === 'sending') message.clientDelivery = 'failed'
  }
  return kept
}

/** Nobody writes on in a reply that was being written here, but the user may have it go on. */
function endCutOffReply({ messages }: ChatSession): void {
  const reply = messages.findLast((message) => message.role === 'assistant')
  if (!reply || reply.turnOutcome || reply.finishTime) return
  reply.turnOutcome = 'stopped'
  failRunningTools(reply)
}

/**
 * The chats as one JSON list, made part by part as they are asked for: the list can be tens of
 * megabytes long, and the page must not stand still while it is written. The chats may change in
 * between, but each is written as it was at one moment: its marks say how far its messages go.
 */
export function* serializeSessionsForStorage(sessions: ChatSession[]): Generator<string> {
  let separator = '['
  for (const session of sessions) {
    const { messages, ...marks } = { ...session, ...newestRows(session) }
    const rows = messages.map((message) => JSON.stringify(message))
    yield `${separator}${JSON.stringify(marks).slice(0, -1)},"messages":[`
    for (const [index, row] of rows.entries()) yield index ? `,${row}` : row
    yield ']}'
    separator = ','
  }
  yield separator === '[' ? '[]' : ']'
}
