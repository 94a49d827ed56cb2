import type { CloudActiveTurn, CloudAgentActivity } from '@/api/chat/cloud-chat-records'
import {
  type CloudTranscriptLoad,
  fetchOlderTranscriptPage,
  loadCloudTranscript,
  probeCloudSessionStatus,
} from '@/api/chat/cloud-transcript'
import { prependOlderTranscriptPage } from '@/api/chat/transcript-merge'
import { errorText } from '@/foundation/async/error-text'
import { lastAssistantModelId, resolveCloudModel } from '@/foundation/models/model-choice'
import { isGoneStatus } from '@/foundation/network/network-errors'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { CloudWorkspaceMirror } from '@/vault/workspace/cloud-workspace-mirror'
import type { Account } from '../account/account'
import type { CloudQuestions } from '../agents/cloud-questions'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetails } from '../chats/session-details'
import type { SessionDetail } from '../chats/session-records'
import { STORED_CLOUD_ROWS } from '../chats/stored-chats'
import type { Vault } from '../notes/vault'
import { markChatProgress, type RunningTurns } from '../turns/running-turns'
import type { GoneChats } from './gone-chats'
import { isConnectionFailure, type RemoteChat, remoteOf, statusOf } from './remote-chat'
import { storedModelId } from './server-marks'
import { messageOfServer } from './server-message'
import { hasNews, isStreamAhead, takeMessages, takeSessionFields } from './transcript-takeover'

/** `gone`: the server no longer has the chat, and neither has this device. */
export type CloudRefreshOutcome = 'ok' | 'gone' | 'network' | 'error'

/** So long may polls miss the turn that a chat follows before the chat is loaded anew. */
const TURN_GONE_GRACE_MS = 8000

interface ChatSyncParts {
  account: Account
  chats: ChatBook
  details: SessionDetails
  turns: RunningTurns
  questions: CloudQuestions
  files: Pick<CloudWorkspaceMirror, 'reconcileSession'>
  vault: Pick<Vault, 'syncAfter'>
  gone: Pick<GoneChats, 'remove'>
}

/** Brings the records of cloud chats in line with the server's. */
export interface ChatSync {
  /** Asks cheaply whether an open chat changed; null when there is nothing new to show. */
  poll(chatId: string): Promise<SessionDetail | null>
  /** Adds the page before the oldest message held; null when there is none. */
  loadOlder(chatId: string): Promise<SessionDetail | null>
  /** Loads the server's messages of the chat. Never rejects: who must know why it failed is told. */
  load(chatId: string, onFailure?: (error: unknown) => void): Promise<CloudRefreshOutcome>
  /** The same, with the chat's files. */
  refresh(chatId: string, onFailure?: (error: unknown) => void): Promise<CloudRefreshOutcome>
  /** Takes over what was loaded, with the turn that runs, or its end. */
  apply(chatId: string, load: CloudTranscriptLoad): void
}

export function chatSync(parts: ChatSyncParts): ChatSync {
  const { account, chats, details, turns, questions, files, vault, gone } = parts
  /** When a poll first found the server without the turn that the chat follows. */
  const missedTurns = new Map<string, { turnId: string; at: number }>()

  function takeTurn(chat: ChatSession, turn: CloudActiveTurn): void {
    const { id, activeCloudTurn: followed } = chat
    if (followed?.turnId === turn.turnId && followed.isStopped) return
    turns.enterCloud(id)
    if (isStreamAhead(chat, turn)) return
    chat.activeCloudTurn = {
      turnId: turn.turnId,
      streamId: followed?.turnId === turn.turnId ? followed.streamId : turn.turnId,
      assistantMessageId: turn.assistantMessageId || (followed?.assistantMessageId ?? ''),
      lastSeq: turn.lastEventSeq,
    }
  }

  function resolveModel(chat: ChatSession): void {
    const models = account.models.map(({ name }) => ({ id: name }))
    const routedModelId = lastAssistantModelId(chat.messages)
    const modelId = resolveCloudModel(models, chat.modelId, { routedModelId })
    if (modelId) chat.modelId = storedModelId(modelId)
  }

  function apply(chatId: string, load: CloudTranscriptLoad): void {
    const chat = chats.get(chatId)
    if (!chat) return
    const { detail } = load
    const { activeTurn } = detail
    const followed = chat.activeCloudTurn
    const wasRunning = turns.isRunning(chatId)
    const knownIds = new Set(chat.messages.map(({ id }) => id))
    const takesQuestion = !isStreamAhead(chat, activeTurn)
    chats.change(chat, () => {
      const takesMessages = !wasRunning || hasNews(chat, load)
      takeSessionFields(chat, detail)
      if (takesMessages) takeMessages(chat, load)
      if (activeTurn) takeTurn(chat, activeTurn)
      else {
        chat.activeCloudTurn = undefined
        turns.leaveCloud(chatId)
      }
      details.recordActivity(chatId, detail.agentActivity)
      resolveModel(chat)
    })
    // Such as what a reminder has done: no event has told of it.
    const arrived = chat.messages.filter(({ id }) => !knownIds.has(id))
    vault.syncAfter(arrived.flatMap(({ toolExecutions = [] }) => toolExecutions))
    if (activeTurn?.pendingAskUser && takesQuestion) {
      questions.adopt(chatId, activeTurn.turnId, activeTurn.pendingAskUser)
    } else if (!activeTurn || takesQuestion) questions.turnEnded(chatId)
    // Who stopped a turn has been told of its end.
    if (activeTurn || followed?.isStopped || !(followed || wasRunning)) return
    const { assistantMessageId: messageId, streamId } = followed ?? {}
    turns.tellSettled(chat, 'done', { messageId, streamId })
  }

  /** What a poll found when the messages stay as they are. */
  function showActivity(chat: ChatSession, activity?: CloudAgentActivity): SessionDetail | null {
    if (!details.recordActivity(chat.id, activity)) return null
    chats.announce(chat)
    return details.of(chat)
  }

  /** A turn that is over on the server, though its stream has not said so, ends with a refresh. */
  function noticeMissingTurn({ id, activeCloudTurn }: ChatSession, runningTurnId?: string): void {
    const turnId = turns.isRunning(id) ? activeCloudTurn?.turnId : undefined
    if (!turnId || turnId === runningTurnId) {
      missedTurns.delete(id)
      return
    }
    const missed = missedTurns.get(id)
    const isKnown = missed?.turnId === turnId
    if (isKnown && Date.now() - missed.at < TURN_GONE_GRACE_MS) return
    missedTurns.set(id, { turnId, at: Date.now() })
    if (!isKnown) return
    console.warn('[CloudChat] turn ended on server but stream is still open; refreshing:', turnId)
    void refresh(id)
  }

  async function pollRemote(chat: ChatSession, remote: RemoteChat): Promise<SessionDetail | null> {
    const { id } = chat
    const { auth, serverSessionId } = remote
    const progress = markChatProgress(parts, id)
    const status = await probeCloudSessionStatus(auth, serverSessionId).catch(
      () => 'failed' as const,
    )
    if (status === 'failed' || progress() !== 'same') return null
    if (status) {
      noticeMissingTurn(chat, status.activeTurn?.turnId)
      const isInStep =
        chat.cloudTranscript?.revision === status.revision && chat.messages.length > 0
      if (isInStep || turns.isRunning(id)) return showActivity(chat, status.agentActivity)
    }
    const { cloudTranscript } = chat
    const load = await loadCloudTranscript(auth, serverSessionId, cloudTranscript).catch(() => null)
    if (!load || progress() !== 'same') return null
    if (turns.isRunning(id) || !isChangedBy(chat, load)) {
      noticeMissingTurn(chat, load.detail.activeTurn?.turnId)
      return showActivity(chat, load.detail.agentActivity)
    }
    apply(id, load)
    return details.of(chat)
  }

  /** Asks again when the chat moved on meanwhile. A message being sent loads the chat itself. */
  async function loadAndApply(chat: ChatSession, remote: RemoteChat): Promise<void> {
    const { auth, serverSessionId } = remote
    while (!turns.submissions.has(chat.id)) {
      const progress = markChatProgress(parts, chat.id)
      const load = await loadCloudTranscript(auth, serverSessionId, chat.cloudTranscript)
      if (progress() === 'gone') return
      if (progress() === 'same') {
        apply(chat.id, load)
        return
      }
    }
  }

  function classifyFailure(chat: ChatSession, error: unknown): CloudRefreshOutcome {
    const status = statusOf(error)
    if (isGoneStatus(status)) {
      const { id, serverSessionId } = chat
      console.info('[CloudChat] server session gone, removing local', id, serverSessionId, status)
      gone.remove(chat)
      return 'gone'
    }
    if (isConnectionFailure(error)) {
      console.warn('[CloudChat] refresh network error (keeping local):', errorText(error))
      return 'network'
    }
    console.warn('[CloudChat] refresh failed:', error)
    return 'error'
  }

  async function load(
    chatId: string,
    onFailure?: (error: unknown) => void,
  ): Promise<CloudRefreshOutcome> {
    const chat = chats.get(chatId)
    const remote = remoteOf(account, chat)
    if (!chat || !remote) return 'error'
    chat.serverSessionId ||= remote.serverSessionId
    const progress = markChatProgress(parts, chatId)
    try {
      await loadAndApply(chat, remote)
    } catch (error) {
      if (progress() === 'gone') return 'error'
      onFailure?.(error)
      return classifyFailure(chat, error)
    }
    return 'ok'
  }

  async function refresh(
    chatId: string,
    onFailure?: (error: unknown) => void,
  ): Promise<CloudRefreshOutcome> {
    const outcome = await load(chatId, onFailure)
    const remote = remoteOf(account, chats.get(chatId))
    if (outcome !== 'ok' || !remote) return outcome
    const { serverSessionId } = remote
    await files
      .reconcileSession({ localSessionId: chatId, serverSessionId })
      .catch((error) => console.warn('[CloudChat] workspace reconcile failed:', error))
    return 'ok'
  }

  return {
    load,
    refresh,
    apply,

    async poll(chatId) {
      const chat = chats.get(chatId)
      const remote = chat?.cloudChat && remoteOf(account, chat)
      return remote ? pollRemote(chat, remote) : null
    },

    async loadOlder(chatId) {
      const chat = chats.get(chatId)
      const remote = remoteOf(account, chat)
      if (!chat?.cloudTranscript || !remote) return null
      const { auth, serverSessionId } = remote
      const { firstOrdinal } = chat.cloudTranscript
      const page = await fetchOlderTranscriptPage(auth, serverSessionId, chat.cloudTranscript)
      const { messages, cloudTranscript } = chat
      // Another window may have taken the place of the one that the page belongs before.
      const isStillNext = cloudTranscript?.firstOrdinal === firstOrdinal
      if (!page || !isStillNext || !chats.has(chat)) return null
      const older = prependOlderTranscriptPage(messages, cloudTranscript, page, messageOfServer)
      chat.messages = older.rows
      chat.cloudTranscript = older.cursor
      // A longer chat is in the file as it was: that keeps the newest.
      if (messages.length < STORED_CLOUD_ROWS) chats.save()
      if (older.needsSync) void refresh(chatId)
      return details.of(chat)
    },
  }
}

function isChangedBy(chat: ChatSession, { cursor, delta, detail }: CloudTranscriptLoad): boolean {
  if (cursor) {
    const hasRows = Boolean(delta?.upserts.length || delta?.deletes.length)
    return hasRows || cursor.revision !== chat.cloudTranscript?.revision
  }
  if (detail.revision !== undefined) return detail.revision !== chat.serverRevision
  return detail.updatedAt !== chat.serverUpdatedAt
}
