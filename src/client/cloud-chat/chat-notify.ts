import type { ChatNotifySessionUpdate } from '@/api/chat/chat-notify-client'
import { findSessionByAnyId } from '@/api/chat/cloud-session-identity'
import {
  buildReminderNotice,
  scheduleReminderNotification,
} from '@/api/orbels/reminder-notifications'
import type { Unsubscribe } from '@/foundation/state/listeners'
import type { MobileClient } from '../mobile-client'

/** The socket may miss something, so the chat on screen is looked after this often as well. */
const CLOUD_FOCUSED_POLL_MS = 15_000

/** A burst of notices about other chats costs one listing. */
const CHAT_NOTIFY_REGISTRY_DEBOUNCE_MS = 2000

export interface ReminderOpenRequest {
  homeSessionId: string
}

export interface ChatNotifyMembers {
  /** The screen tells which chat it shows; null when it shows none. */
  setFocusedCloudSessionId(sessionId: string | null): void
  /** A reminder that was tapped before anybody listened goes to the first listener, at once. */
  onReminderOpen(listener: (request: ReminderOpenRequest) => void): Unsubscribe
  _openReminder(homeSessionId: string): void
  _onChatNotifySessionUpdated(update: ChatNotifySessionUpdate): void
  _onChatNotifyReady(): void
  _syncNotifiedCloudSession(sessionId: string): Promise<void>
  _scheduleChatNotifyRegistryRefresh(): void
}

export function chatNotifyMembers(
  client: Pick<
    MobileClient,
    | 'getResolvedLocale'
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
    | '_pendingReminderOpen'
    | '_reminderDeduper'
    | '_reminderOpenListeners'
    | '_sessions'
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

  function remind(update: ChatNotifySessionUpdate): void {
    const notice = buildReminderNotice(update, client.getResolvedLocale())
    if (notice && client._reminderDeduper.claim(notice.key))
      void scheduleReminderNotification(notice)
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

    onReminderOpen(listener) {
      const unsubscribe = client._reminderOpenListeners.add(listener)
      const homeSessionId = client._pendingReminderOpen
      client._pendingReminderOpen = null
      if (homeSessionId) listener({ homeSessionId })
      return unsubscribe
    },

    _openReminder(homeSessionId) {
      if (client._reminderOpenListeners.count > 0) {
        client._reminderOpenListeners.notify({ homeSessionId })
      } else {
        client._pendingReminderOpen = homeSessionId
      }
    },

    _onChatNotifySessionUpdated(update) {
      remind(update)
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
