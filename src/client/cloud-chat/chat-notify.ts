import type { ChatNotifySessionUpdate } from '@/api/chat/chat-notify-messages'
import { findSessionByAnyId } from '@/api/chat/cloud-session-identity'
import type { MobileClient } from '../mobile-client'

/** The socket may miss something, so the chat on screen is looked after this often as well. */
const CLOUD_FOCUSED_POLL_MS = 15_000

/** A burst of notices about other chats costs one listing. */
const CHAT_NOTIFY_REGISTRY_DEBOUNCE_MS = 2000

export interface ChatNotifyMembers {
  /** The screen tells which chat it shows; null when it shows none. */
  setFocusedCloudSessionId(sessionId: string | null): void
  _onChatNotifySessionUpdated(update: ChatNotifySessionUpdate): void
  _onChatNotifyReady(): void
  _syncNotifiedCloudSession(sessionId: string): Promise<void>
  _scheduleChatNotifyRegistryRefresh(): void
}

export function chatNotifyMembers(
  client: Pick<
    MobileClient,
    | 'pollCloudSession'
    | 'releaseMemoryPressure'
    | '_activeTurnSessionIds'
    | '_chatNotifyPending'
    | '_chatNotifyRegistryTimer'
    | '_chatNotifySyncing'
    | '_ensureCloudRegistryFresh'
    | '_focusedCloudSessionId'
    | '_focusedRegistryPollTimer'
    | '_notifySessionUpdated'
    | '_notifySessionsListChanged'
    | '_sessions'
    | '_showReminder'
    | '_touchCloudTranscriptLru'
    | '_touchLocalTranscriptLru'
  >,
): ChatNotifyMembers {
  const listChats = () => void client._ensureCloudRegistryFresh(true).catch(() => undefined)

  function listChatsSoon(): void {
    client._chatNotifyRegistryTimer ??= setTimeout(() => {
      client._chatNotifyRegistryTimer = null
      listChats()
    }, CHAT_NOTIFY_REGISTRY_DEBOUNCE_MS)
  }

  /** Notices that arrive during the poll cause one more. */
  async function syncChat(sessionId: string): Promise<void> {
    const { _chatNotifySyncing: syncing, _chatNotifyPending: pending } = client
    if (syncing.has(sessionId)) {
      pending.add(sessionId)
      return
    }
    syncing.add(sessionId)
    do {
      pending.delete(sessionId)
      const detail = await client.pollCloudSession(sessionId).catch(() => null)
      if (!detail) continue
      client._notifySessionUpdated(detail)
      client._notifySessionsListChanged()
    } while (pending.has(sessionId))
    syncing.delete(sessionId)
  }

  return {
    setFocusedCloudSessionId(sessionId) {
      const id = sessionId?.trim() || null
      client._focusedCloudSessionId = id
      clearInterval(client._focusedRegistryPollTimer ?? undefined)
      client._focusedRegistryPollTimer = null
      if (!id) {
        client.releaseMemoryPressure('unfocus')
        return
      }
      const session = client._sessions.get(id)
      if (!session) return
      if (!session.cloudChat) {
        client._touchLocalTranscriptLru(id)
        return
      }
      client._touchCloudTranscriptLru(id)
      client._focusedRegistryPollTimer = setInterval(() => {
        if (!client._activeTurnSessionIds.has(id)) listChats()
      }, CLOUD_FOCUSED_POLL_MS)
      listChats()
    },

    _onChatNotifySessionUpdated(update) {
      client._showReminder(update)
      const session = findSessionByAnyId(client._sessions.values(), update.sessionId)
      if (!session?.cloudChat || session.id !== client._focusedCloudSessionId) {
        listChatsSoon()
        return
      }
      const revision = session.cloudTranscript?.revision
      if (revision === undefined || revision < update.revision) void syncChat(session.id)
    },

    _onChatNotifyReady() {
      listChatsSoon()
      if (client._focusedCloudSessionId) void syncChat(client._focusedCloudSessionId)
    },

    _syncNotifiedCloudSession: syncChat,
    _scheduleChatNotifyRegistryRefresh: listChatsSoon,
  }
}
