import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import { patchCloudSession } from '@/api/chat/cloud-sessions'
import type { ChatSession } from '@/foundation/records/chat-records'
import {
  applySessionChatPrefs,
  buildChatPrefsPatch,
  type ChatPrefsPatch,
} from '@/foundation/records/session-chat-prefs'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { AgentBootstrap, SessionDetail } from '../chats/session-records'
import type { LlmSessions } from '../model-call/llm-session'

/** What the user sets on a chat. */
export interface ChatPreferenceMembers {
  renameSession(sessionId: string, title: string): Promise<AgentBootstrap>
  setSessionPinned(sessionId: string, pinned: boolean): Promise<AgentBootstrap>
  setSessionArchived(sessionId: string, archived: boolean): Promise<AgentBootstrap>
  /** For the desktop app. */
  copySessionId(sessionId: string): Promise<void>
  setSessionChatPrefs(sessionId: string, patch: ChatPrefsPatch): Promise<SessionDetail>
  setSessionFreeChat(sessionId: string, on: boolean): Promise<SessionDetail>
}

interface ChatPreferenceParts {
  account: Account
  chats: ChatBook
  details: SessionDetails
  llmSessions: Pick<LlmSessions, 'rename'>
  getAgentBootstrap: () => Promise<AgentBootstrap>
}

export function chatPreferenceMembers({
  account,
  chats,
  details,
  llmSessions,
  getAgentBootstrap,
}: ChatPreferenceParts): ChatPreferenceMembers {
  async function mark(sessionId: string, marks: Partial<ChatSession>): Promise<AgentBootstrap> {
    await chats.whenLoaded()
    const chat = chats.get(sessionId)
    if (chat) {
      chats.change(chat, marks)
      await chats.whenSaved()
      if (marks.title !== undefined) llmSessions.rename(sessionId, marks.title)
    }
    return getAgentBootstrap()
  }

  /** The answer to an earlier one would put back what the user has changed since. */
  const newestPatches = new WeakMap<ChatSession, ChatPrefsPatch>()

  const timeIf = (isSet: boolean) => (isSet ? new Date().toISOString() : null)

  /** The server's copy follows; when it cannot be reached the choice holds on this device. */
  async function tellServer(chat: ChatSession, patch: ChatPrefsPatch): Promise<void> {
    const auth = account.cloudAuth()
    const body = buildChatPrefsPatch(patch)
    if (!chat.cloudChat || !chat.serverSessionId || !auth || !body) return
    newestPatches.set(chat, patch)
    try {
      const answer = await patchCloudSession(auth, chat.serverSessionId, body)
      if (newestPatches.get(chat) !== patch) return
      chats.change(chat, () => {
        applySessionChatPrefs(chat, answer)
      })
    } catch (error) {
      console.warn('[CloudChat] session prefs patch failed:', error)
    }
  }

  async function setPrefs(sessionId: string, patch: ChatPrefsPatch): Promise<SessionDetail> {
    await chats.whenLoaded()
    const chat = chats.get(sessionId)
    if (!chat) throw new CloudChatApiError('Session not found', 404)
    chats.change(chat, () => {
      applyPatch(chat, patch)
      chat.updatedAt = new Date().toISOString()
    })
    await chats.whenSaved()
    await tellServer(chat, patch)
    return details.of(chat)
  }

  return {
    renameSession: (sessionId, title) => mark(sessionId, { title }),
    setSessionPinned: (sessionId, pinned) => mark(sessionId, { pinnedAt: timeIf(pinned) }),
    setSessionArchived: (sessionId, archived) => mark(sessionId, { archivedAt: timeIf(archived) }),
    copySessionId: async () => {},
    setSessionChatPrefs: setPrefs,
    setSessionFreeChat: (sessionId, freeChat) => setPrefs(sessionId, { freeChat }),
  }
}

function applyPatch(session: ChatSession, patch: ChatPrefsPatch): void {
  const { freeChat, pairReorder, showReplyLinks, showProcess, responseMode, narrationPolicy } =
    patch
  if (freeChat !== undefined) switchFreeChat(session, freeChat)
  if (pairReorder !== undefined) session.freeChatPairReorder = pairReorder
  if (showReplyLinks !== undefined) session.showReplyLinks = showReplyLinks
  if (showProcess !== undefined) session.showProcess = showProcess
  // The quick mode has its own way of showing the process.
  else if (responseMode === 'high-responsiveness') session.showProcess = undefined
  if (responseMode !== undefined) session.responseMode = responseMode ?? undefined
  if (narrationPolicy !== undefined) session.narrationPolicy = narrationPolicy ?? undefined
}

/** Remembers from which message on the chat is free, or no longer is. */
export function switchFreeChat(session: ChatSession, isOn: boolean): void {
  session.freeChat = isOn || undefined
  const afterMessageId = session.messages.at(-1)?.id
  const cut = {
    at: new Date().toISOString(),
    freeChat: isOn,
    ...(afterMessageId && { afterMessageId }),
  }
  session.freeChatCuts = [...(session.freeChatCuts ?? []), cut]
}
