/*
 * Changes the chat settings of one chat, first on the device and then on the server. A patch is
 * applied through the chat book and saved before tellServer sends it, and the server's answer is
 * then applied to the same chat. A failed request is logged and not thrown, so the caller still
 * gets the details with the local choice.
 */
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
import type { SessionDetail } from '../chats/session-records'

export interface ChatPreferenceMembers {
  setSessionChatPrefs(sessionId: string, patch: ChatPrefsPatch): Promise<SessionDetail>
  setSessionFreeChat(sessionId: string, on: boolean): Promise<SessionDetail>
}

export function chatPreferenceMembers(
  account: Account,
  chats: ChatBook,
  details: SessionDetails,
): ChatPreferenceMembers {
  /** The server's copy follows; when it cannot be reached the choice holds on this device. */
  async function tellServer(chat: ChatSession, patch: ChatPrefsPatch): Promise<void> {
    const auth = account.cloudAuth()
    const body = buildChatPrefsPatch(patch)
    // Nothing is sent for a local chat, one not yet linked to the server, a signed-out user, or a
    // patch that leaves no body to send.
    if (!chat.cloudChat || !chat.serverSessionId || !auth || !body) return
    try {
      const answer = await patchCloudSession(auth, chat.serverSessionId, body)
      chats.change(chat, () => {
        applySessionChatPrefs(chat, answer)
      })
    } catch (error) {
      console.warn('[CloudChat] session prefs patch failed:', error)
    }
  }

  async function setPrefs(sessionId: string, patch: ChatPrefsPatch): Promise<SessionDetail> {
    // Before the chats are loaded, a stored chat could be missing from the book and be reported as
    // not found.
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
    setSessionChatPrefs: setPrefs,
    setSessionFreeChat: (sessionId, freeChat) => setPrefs(sessionId, { freeChat }),
  }
}

function applyPatch(session: ChatSession, patch: ChatPrefsPatch): void {
  const { freeChat, pairReorder, showReplyLinks, showProcess, responseMode, narrationPolicy } =
    patch
  // Undefined means that the patch does not speak of a field, so false still counts as a choice.
  // For responseMode and narrationPolicy, null removes the stored value.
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
  // Off is stored as undefined, but the cut below keeps a plain false, so that both directions of
  // the switch can be told apart.
  session.freeChat = isOn || undefined
  // An empty chat has no last message; the cut then goes without afterMessageId.
  const afterMessageId = session.messages.at(-1)?.id
  const cut = {
    at: new Date().toISOString(),
    freeChat: isOn,
    ...(afterMessageId && { afterMessageId }),
  }
  session.freeChatCuts = [...(session.freeChatCuts ?? []), cut]
}
