import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import { findSessionByAnyId, isCloudRecord, serverIdOf } from '@/api/chat/cloud-session-identity'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import type { CloudWorkspaceMirror } from '@/vault/workspace/cloud-workspace-mirror'
import type { Account } from '../account/account'
import type { ChatBook } from '../chats/chat-book'
import { newChatSession } from '../chats/new-session'
import type { SessionDetails } from '../chats/session-details'
import type { AgentBootstrap, SessionDetail } from '../chats/session-records'
import { sessionWorkspaceRoot } from '../chats/session-workspace-paths'
import type { ChatRegistry } from '../cloud-chat/chat-registry'
import type { ChatSync } from '../cloud-chat/chat-sync'
import type { CloudDeletions } from '../cloud-chat/cloud-deletions'
import { CLOUD_CHAT_SIGN_IN_REQUIRED } from '../cloud-chat/remote-chat'
import { isUnloaded, type ServerListing } from '../cloud-chat/server-listing'
import type { TranscriptMemory } from '../cloud-chat/transcript-memory'
import type { UndoLog } from '../local-tools/undo-log'
import type { UserSettings } from '../settings/user-settings'
import type { RunningTurns } from '../turns/running-turns'
import { chatsOnServer } from './chat-on-server'

interface NewSessionOptions {
  title?: string
  cloudChat?: boolean
  modelId?: string
  /** Cloud chats: the server has the chat already. */
  existingServerSessionId?: string
  /** Local chats only. */
  initialMessages?: ChatMessage[]
}

export interface SessionLifecycleMembers {
  createSession(options?: NewSessionOptions): Promise<SessionDetail>
  /** A cloud chat comes as the server has it now, or as it is here while that cannot be asked. */
  getSession(sessionId: string, options?: { forceRefresh?: boolean }): Promise<SessionDetail>
  getSessionSync(sessionId: string): SessionDetail | null
  deleteSession(sessionId: string): Promise<AgentBootstrap>
}

interface SessionLifecycleParts {
  account: Account
  settings: Pick<UserSettings, 'chat'>
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
  memory: Pick<TranscriptMemory, 'recordUse'>
  workspaces: Pick<VaultFileSystem, 'deleteDirectory' | 'mkdir'>
  undoLog: Pick<UndoLog, 'forget'>
  files: Pick<CloudWorkspaceMirror, 'reconcileSession'>
  listing: Pick<ServerListing, 'isAhead'>
  deletions: Pick<CloudDeletions, 'delete'>
  sync: Pick<ChatSync, 'poll' | 'refresh'>
  registry: Pick<ChatRegistry, 'ensureFresh'>
  getAgentBootstrap: () => Promise<AgentBootstrap>
  /** Told of each chat on this device that is opened, once after each start. */
  onLocalOpened: (chat: ChatSession) => void
}

export function sessionLifecycleMembers(parts: SessionLifecycleParts): SessionLifecycleMembers {
  const { account, settings, chats, details, turns, memory, workspaces, undoLog, files } = parts
  const { listing, deletions, sync, registry, getAgentBootstrap, onLocalOpened } = parts
  const onServer = chatsOnServer(account, chats)
  const opened = new WeakSet<ChatSession>()

  function recordOfOptions(options: NewSessionOptions): ChatSession {
    const { title, cloudChat = false, modelId, initialMessages = [] } = options
    const { freeChatDefault, pairReorderDefault, showReplyLinksDefault } = settings.chat()
    const chat = newChatSession({
      cloudChat,
      freeChatPairReorder: pairReorderDefault,
      showReplyLinks: showReplyLinksDefault,
    })
    if (title) chat.title = title
    if (modelId || cloudChat) chat.modelId = modelId || 'auto'
    if (!cloudChat) chat.messages = initialMessages.map((message) => ({ ...message }))
    if (freeChatDefault) {
      chat.freeChat = true
      chat.freeChatCuts = [{ at: chat.createdAt, freeChat: true }]
    }
    return chat
  }

  async function linkToServer(chat: ChatSession, existingId?: string): Promise<void> {
    const auth = account.requireCloudAuth(CLOUD_CHAT_SIGN_IN_REQUIRED)
    const { epoch } = account
    const { id, llmSessionId = id }: { id: string; llmSessionId?: string } = existingId
      ? { id: existingId }
      : await onServer.create(auth, chat.title).catch((error) => {
          account.recordRefusal(error)
          throw error
        })
    // The account that asked for the chat may have signed out in the meantime.
    if (epoch !== account.epoch) throw new Error(CLOUD_CHAT_SIGN_IN_REQUIRED)
    chat.serverSessionId = id
    chat.llmSessionId = llmSessionId
  }

  async function refresh(chat: ChatSession): Promise<ChatSession> {
    const wasUnloaded = isUnloaded(chat)
    let failure: unknown
    const outcome = await sync.refresh(chat.id, (error) => {
      failure = error
    })
    const refreshed = chats.get(chat.id)
    if (outcome === 'gone' || !refreshed) throw chatGone()
    if (outcome !== 'ok' && wasUnloaded && isUnloaded(refreshed)) {
      // The user looks at an empty chat, and no "Retry" fills it before they have signed in again.
      account.recordRefusal(failure)
      throw outcome === 'network' ? networkFailed() : loadFailed()
    }
    return refreshed
  }

  async function openCloudChat(opened: ChatSession, isForced: boolean): Promise<ChatSession> {
    const { id } = opened
    memory.recordUse(opened)
    const serverSessionId = serverIdOf(opened)
    if (!serverSessionId) {
      if (opened.messages.length === 0) throw networkFailed()
      return opened
    }
    if (!nonEmptyTrimmed(opened.serverSessionId)) opened.serverSessionId = serverSessionId

    const listed = isForced ? undefined : registry.ensureFresh(true)
    // Listing hundreds of chats takes long, and is no reason to wait with one known to be missing.
    if (isForced || listing.isAhead(opened)) return refresh(opened)
    await listed
    const chat = chats.get(id)
    if (!chat) throw chatGone()
    if (listing.isAhead(chat)) return refresh(chat)
    // The messages are stored; what runs in the background, or waits for a review, is not.
    if (!details.activityOf(id)) sync.poll(id).catch(() => undefined)
    await files
      .reconcileSession({ localSessionId: id, serverSessionId })
      .catch((error) => console.warn('[CloudChat] workspace reconcile on open failed:', error))
    return chat
  }

  return {
    async createSession(options = {}) {
      await chats.whenLoaded()
      const chat = recordOfOptions(options)
      if (chat.cloudChat) {
        await linkToServer(chat, nonEmptyTrimmed(options.existingServerSessionId))
        // Two requests for one chat of the server end in one record.
        const known = findSessionByAnyId(chats.all(), chat.serverSessionId ?? '')
        if (known) return details.of(known)
      }
      chats.add(chat)
      // The server has it, so it must not be known here only until the app is killed.
      if (chat.cloudChat) await chats.whenSaved()
      await workspaces.mkdir(sessionWorkspaceRoot(chat.id)).catch(() => undefined)
      return details.of(chat)
    },

    async getSession(sessionId, { forceRefresh = false } = {}) {
      await chats.whenLoaded()
      const chat = chats.get(sessionId)
      if (!chat) throw new CloudChatApiError('Session not found', 404)
      if (chat.cloudChat) return details.of(await openCloudChat(chat, forceRefresh))
      if (!opened.has(chat)) onLocalOpened(chat)
      opened.add(chat)
      return details.of(chat)
    },

    getSessionSync: (sessionId) => details.find(sessionId),

    async deleteSession(sessionId) {
      await chats.whenLoaded()
      const chat = chats.get(sessionId)
      if (chat && isCloudRecord(chat)) await deletions.delete(chat)
      turns.cutOffLocal(sessionId, 'stopped')
      chats.remove(sessionId)
      await chats.whenSaved()
      await workspaces.deleteDirectory(sessionWorkspaceRoot(sessionId)).catch(() => undefined)
      await undoLog.forget(sessionId).catch(() => undefined)
      return getAgentBootstrap()
    },
  }
}

const chatGone = () => new CloudChatApiError('Chat session not found', 404)
const loadFailed = () => new CloudChatApiError('Failed to load cloud session.', 500)
const networkFailed = () =>
  new CloudChatApiError('Network error. Check your connection and try again.', 0)
