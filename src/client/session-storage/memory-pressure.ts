import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { lastWordsOf } from '../sessions/last-words'
import { slimMessage } from './slim-messages'

const MAX_HOT_CLOUD_TRANSCRIPTS = 4
const MAX_HOT_CLOUD_TRANSCRIPT_CHARS = 3_000_000
const MAX_HOT_LOCAL_TRANSCRIPTS = 3
/** How far a list of recent chats may outgrow its limit before memory is released. */
const SLACK = 2

type MemoryPressureReason =
  'trim' | 'unfocus' | 'module-switch' | 'background' | 'leave-chat' | 'boot' | 'manual'

/** For these reasons the user is still in the focused chat, or soon back. */
const KEEP_FOCUSED: MemoryPressureReason[] = ['trim', 'unfocus', 'module-switch']

export interface MemoryPressureMembers {
  /** Slims the chats not used lately, and drops what the server can give again. */
  releaseMemoryPressure(reason?: MemoryPressureReason): void
  /** Begins anew with the chats of another profile. */
  _resetTranscriptLrus(): void
  _touchCloudTranscriptLru(sessionId: string): void
  _touchLocalTranscriptLru(sessionId: string): void
  _estimateTranscriptChars(session: ChatSession): number
  _slimMessagePayload(message: ChatMessage, chat: { cloudChat: boolean }): ChatMessage
}

export function memoryPressureMembers(
  client: Pick<
    MobileClient,
    | 'cloudWorkspaceMirror'
    | '_activeTurnSessionIds'
    | '_cloudTranscriptLru'
    | '_focusedCloudSessionId'
    | '_localTranscriptLru'
    | '_persistSessions'
    | '_sessions'
  >,
): MemoryPressureMembers {
  function busyChats(): Set<string> {
    const following = [...client._sessions.values()].filter((session) => session.activeCloudTurn)
    return new Set([...client._activeTurnSessionIds, ...following.map((session) => session.id)])
  }

  /** The chats with messages among these, in their order. */
  function filledChats(ids: Iterable<string>, isCloud: boolean): ChatSession[] {
    return [...ids].flatMap((id) => {
      const session = client._sessions.get(id)
      return session?.messages.length && session.cloudChat === isCloud ? session : []
    })
  }

  function hotLocalChats(kept: Set<string>): Set<string> {
    const recent = new Set([...client._localTranscriptLru, ...kept])
    const newest = filledChats(recent, false).slice(-MAX_HOT_LOCAL_TRANSCRIPTS)
    return new Set([...kept, ...newest.map((session) => session.id)])
  }

  function hotCloudChats(kept: Set<string>): Set<string> {
    const hot = new Set(kept)
    const sizeOf = (id: string) => estimateTranscriptChars(client._sessions.get(id))
    let room = MAX_HOT_CLOUD_TRANSCRIPT_CHARS
    for (const id of kept) room -= sizeOf(id)
    let count = 0
    for (const { id } of filledChats(client._cloudTranscriptLru, true).reverse()) {
      if (count === MAX_HOT_CLOUD_TRANSCRIPTS) break
      const size = kept.has(id) ? 0 : sizeOf(id)
      if (size > room) continue
      hot.add(id)
      room -= size
      count += 1
    }
    return hot
  }

  function slim(session: ChatSession): boolean {
    const slimmed = session.messages.map((message) => slimMessage(message, session.cloudChat))
    if (slimmed.every((message, index) => message === session.messages[index])) return false
    session.messages = slimmed
    return true
  }

  /** Without the server's marks the next opening loads the messages again. */
  function dropTranscript(session: ChatSession): boolean {
    const unsent = session.messages.filter((message) => message.clientDelivery)
    if (unsent.length === session.messages.length) return false
    session.lastWords = lastWordsOf(session)
    session.messages = unsent
    session.serverUpdatedAt = undefined
    session.serverHeadMessageId = undefined
    session.cloudTranscript = undefined
    client.cloudWorkspaceMirror.clearSession(session.id)
    client._cloudTranscriptLru = client._cloudTranscriptLru.filter((id) => id !== session.id)
    return true
  }

  function releaseMemoryPressure(reason: MemoryPressureReason = 'trim'): void {
    const focused = client._focusedCloudSessionId
    const kept = busyChats()
    if (focused && KEEP_FOCUSED.includes(reason)) kept.add(focused)
    const hotLocal = hotLocalChats(kept)
    const hotCloud = reason === 'manual' ? kept : hotCloudChats(kept)

    let slimmed = 0
    let released = 0
    for (const session of client._sessions.values()) {
      if (kept.has(session.id)) continue
      if (session.cloudChat && !hotCloud.has(session.id))
        released += Number(dropTranscript(session))
      else if (session.cloudChat || !hotLocal.has(session.id)) slimmed += Number(slim(session))
    }

    if (slimmed + released === 0) {
      const sessionCount = client._sessions.size
      console.warn('[Memory] pressure noop', { reason, sessionCount, focused })
      return
    }
    console.warn('[Memory] transcript pressure', {
      reason,
      slimmed,
      released,
      cloudHotKept: hotCloud.size,
      localHotKept: hotLocal.size,
      caps: { cloudM: MAX_HOT_CLOUD_TRANSCRIPTS, localN: MAX_HOT_LOCAL_TRANSCRIPTS },
      focused,
    })
    client._persistSessions()
  }

  return {
    releaseMemoryPressure,

    _resetTranscriptLrus() {
      client._localTranscriptLru = []
      client._cloudTranscriptLru = filledChats(client._sessions.keys(), true)
        .sort((a, b) => (a.updatedAt < b.updatedAt ? -1 : 1))
        .slice(-MAX_HOT_CLOUD_TRANSCRIPTS)
        .map((session) => session.id)
    },

    _touchCloudTranscriptLru(sessionId) {
      client._cloudTranscriptLru = withNewest(client._cloudTranscriptLru, sessionId)
      if (client._cloudTranscriptLru.length > MAX_HOT_CLOUD_TRANSCRIPTS + SLACK) {
        releaseMemoryPressure()
      }
    },

    _touchLocalTranscriptLru(sessionId) {
      client._localTranscriptLru = withNewest(client._localTranscriptLru, sessionId)
      if (client._localTranscriptLru.length > MAX_HOT_LOCAL_TRANSCRIPTS + SLACK) {
        releaseMemoryPressure()
      }
    },

    _estimateTranscriptChars: estimateTranscriptChars,
    _slimMessagePayload: (message, { cloudChat }) => slimMessage(message, cloudChat),
  }
}

function withNewest(ids: string[], used: string): string[] {
  const id = used.trim()
  return id ? [...ids.filter((known) => known !== id), id] : ids
}

/** Each message and tool run has a price of its own beside its texts. */
const RECORD_CHARS = 200

function estimateTranscriptChars(session: ChatSession | undefined): number {
  let chars = 0
  for (const { content, rawContent, toolExecutions } of session?.messages ?? []) {
    chars += lengthOf(content, rawContent) + RECORD_CHARS
    for (const tool of toolExecutions ?? []) {
      chars += lengthOf(tool.arguments) + RECORD_CHARS
      for (const change of tool.structuredPaths ?? []) {
        chars += lengthOf(change.contentAfter, change.previousContent)
      }
    }
  }
  return chars
}

const lengthOf = (...texts: (string | undefined)[]) =>
  texts.reduce((sum, text) => sum + (text?.length ?? 0), 0)
