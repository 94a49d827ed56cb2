import { nativeFetch } from '@/api/http/native-http'
import { clearMediaImageCache, getMediaImageCacheStats } from '@/api/media/media-image-cache'
import { AskUserStore } from '@/engine/ask-user-store'
import { McpClient } from '@/engine/mcp-client'
import { PermissionStore } from '@/engine/permission-store'
import type { Credentials } from '@/platform/credentials/credentials'
import { getHost } from '@/platform/host'
import { IS_NATIVE } from '@/platform/platform-name'
import { VaultFileSystem } from '@/vault/files/vault-file-system'
import { SyncManager } from '@/vault/sync/manager'
import { CloudWorkspaceMirror } from '@/vault/workspace/cloud-workspace-mirror'
import { Account } from './account/account'
import { accountDeletionMembers } from './account/deletion'
import { ownAvatarMembers } from './account/own-avatar'
import { profileBinding } from './account/profile-binding'
import { accountRefreshMembers } from './account/refresh'
import { registrationMembers } from './account/registration'
import { serverInfoMembers } from './account/server-info'
import { signInMembers } from './account/sign-in'
import { agentQuestionMembers } from './agents/agent-questions'
import { chatInteractionMembers } from './agents/chat-interactions'
import { cloudArtifacts } from './agents/cloud-artifacts'
import { CloudQuestions } from './agents/cloud-questions'
import { Reminders } from './agents/reminders'
import { chatPreferenceMembers } from './chat-actions/chat-preferences'
import { openFreeChat } from './chat-actions/free-chat'
import { freeChatDebt } from './chat-actions/free-chat-debt'
import { orbelHomeChatMembers } from './chat-actions/orbel-home-chats'
import { sessionLifecycleMembers } from './chat-actions/session-lifecycle'
import { sessionListMembers } from './chat-actions/session-list'
import { sessionRewindMembers } from './chat-actions/session-rewind'
import { sessionWorkspaceMembers } from './chat-actions/session-workspace'
import { shareForkMembers } from './chat-actions/share-forks'
import { turnControlMembers } from './chat-actions/turn-control'
import { ChatBook } from './chats/chat-book'
import { SessionDetails } from './chats/session-details'
import { sessionWorkspaceRoot } from './chats/session-workspace-paths'
import { ChatNews } from './cloud-chat/chat-notify'
import { chatRegistry } from './cloud-chat/chat-registry'
import { chatSync } from './cloud-chat/chat-sync'
import { CloudDeletions } from './cloud-chat/cloud-deletions'
import { GoneChats } from './cloud-chat/gone-chats'
import { lastWordsMembers } from './cloud-chat/last-words-loading'
import { ServerListing } from './cloud-chat/server-listing'
import { TranscriptMemory } from './cloud-chat/transcript-memory'
import { cloudSend } from './cloud-turn/cloud-send'
import { failedSendMembers } from './cloud-turn/failed-sends'
import { eventReceiver } from './cloud-turn/receive-events'
import { TurnStops } from './cloud-turn/turn-stops'
import { TurnStreams } from './cloud-turn/turn-streams'
import { desktopNoteStubMembers, desktopStubMembers } from './desktop-stubs'
import { beginAppLife } from './life/app-life'
import { backgroundTurns } from './life/background-turns'
import { unfinishedWork } from './life/unfinished-work'
import { UndoLog } from './local-tools/undo-log'
import { ChatLog } from './local-turn/chat-log'
import { localSend } from './local-turn/turn-start'
import { userCards } from './local-turn/user-cards'
import type { MobileClient } from './mobile-client'
import { LlmSessions } from './model-call/llm-session'
import { noteMembers } from './notes/note-members'
import { openOutsideMembers } from './notes/open-outside'
import { Vault } from './notes/vault'
import { agentNotes } from './notes/vault-writing'
import { orbelMembers } from './orbels/orbel-members'
import { changesReminders } from './orbels/reminder-plan'
import { serviceMembers } from './services/service-members'
import { openAppearance } from './settings/appearance'
import { cloudChatHintMembers } from './settings/cloud-chat-hints'
import { speechQuotaMembers } from './settings/speech-quota'
import { userSettings } from './settings/user-settings'
import { RunningTurns } from './turns/running-turns'
import { sendInChat } from './turns/send-chat'

export type ClientParts = ReturnType<typeof openClient>

/**
 * Builds the client for the account of the last run. The order says who stands on whom: first the
 * owners of what there is, then what brings it up to date, then what the screens do with it. The
 * screens get `client`; the parts behind it are for tests.
 *
 * Of the rooms, `chats` has the records, and `cloud-chat` keeps them as the server has them. `turns`
 * knows which replies run; they come in through `cloud-turn`, or are written here, in `local-turn`.
 * `chat-actions` is what the user does with a chat.
 */
export function openClient(credentials: Credentials) {
  const account = new Account(credentials)
  const chats = new ChatBook(() => account.profileId)
  const turns = new RunningTurns(chats)
  const workspaces = new VaultFileSystem(account.environment, 'workspace')
  const files = new CloudWorkspaceMirror({
    workspaceFS: workspaces,
    sessionWorkspaceRoot,
    getAuth: () => account.cloudAuth(),
    onArtifactsChanged(chatId) {
      const chat = chats.get(chatId)
      if (chat) chats.announce(chat)
    },
  })
  const owners = {
    account,
    appearance: openAppearance(account),
    settings: userSettings(account),
    vault: new Vault(account, new SyncManager(account.environment)),
    chats,
    turns,
    workspaces,
    undoLog: new UndoLog(workspaces),
    files,
    details: new SessionDetails(chats, files),
    memory: new TranscriptMemory(chats, turns, files),
    permissionStore: new PermissionStore(),
    askUserStore: new AskUserStore(),
    mcpClient: new McpClient(account.signInServerUrl(), '', nativeFetch),
  }
  const { appearance, settings, vault, details, memory, permissionStore, askUserStore } = owners
  const sessionList = sessionListMembers(owners)
  const { getAgentBootstrap } = sessionList

  // The cloud chats, and what keeps them as the server has them.
  const listing = new ServerListing(turns)
  const questions = new CloudQuestions(chats, askUserStore)
  const gone = new GoneChats(account, chats)
  const sync = chatSync({ ...owners, questions, gone })
  const deletions = new CloudDeletions(account, chats)
  const registry = chatRegistry({ ...owners, listing, deletions, gone, sync })
  chats.onLoaded(() => {
    registry.mergeDuplicates()
    memory.restart()
  })

  // The replies that the server writes.
  const artifacts = cloudArtifacts(owners)
  const receive = eventReceiver({ ...owners, questions, registry, takeFiles: artifacts.take })
  const streams = new TurnStreams({ ...owners, sync, receive })
  const stops = new TurnStops({ ...owners, sync })
  const { finishWriting, endWork } = unfinishedWork({ ...owners, streams })

  const refresh = accountRefreshMembers(account, () => void registry.resumeTurns())
  const { refreshUserData } = refresh
  const profile = profileBinding(owners)

  const lifecycle = sessionLifecycleMembers({
    ...owners,
    listing,
    deletions,
    sync,
    registry,
    getAgentBootstrap,
    // Without free chat, "Continue reply" is there; what an old chat asks for may long be out of date.
    onLocalOpened: (chat) => freeChat.isOn(chat) && debt.answerUnheard(chat),
  })
  const chatWorkspaces = sessionWorkspaceMembers(chats, workspaces, files, lifecycle.getSession)
  const { ensureSessionWorkspace } = chatWorkspaces

  // The messages of the user, and the replies that this device writes.
  const answerNext = (chatId: string) => debt.repayNext(chatId)
  const freeChat = openFreeChat({ ...owners, sync, answerNext })
  const llmSessions = new LlmSessions(account, chats)
  const log = new ChatLog(account.environment, chats)
  const sendChat = sendInChat(chats, {
    toServer: cloudSend({ ...owners, sync, freeChat, stops }),
    toLocalAgent: localSend({
      ...owners,
      freeChat,
      notes: agentNotes(vault),
      llmSessions,
      log,
      ensureSessionWorkspace,
      readCards: userCards(account, () => client.orbelRoster.get()),
      refreshUserData,
      onEnded: answerNext,
    }),
  })
  const control = turnControlMembers({ ...owners, sync, stops, sendChat })
  const debt = freeChatDebt({ ...owners, freeChat, sync, sendChat, stopChat: control.stopChat })

  const reminders = new Reminders(appearance)
  /** A phone plans those that are listed. */
  const planReminders = () => {
    if (IS_NATIVE) void client.listCloudTimers().catch(() => {})
  }
  // An agent may change them after the app was put away, another device until then.
  turns.onEvent((event) => changesReminders(event) && planReminders())
  getHost().app.onActiveChange((isActive) => isActive || planReminders())
  const news = new ChatNews({
    ...owners,
    sync,
    registry,
    onUpdate: (update) => reminders.show(update),
    onReady: planReminders,
    onAuthRejected: () => void refreshUserData(),
  })

  const notes = noteMembers(vault)
  const outside = openOutsideMembers(account, vault, workspaces, ensureSessionWorkspace)
  const homes = orbelHomeChatMembers(account, chats, details, lifecycle)

  const client: MobileClient = {
    ...refresh,
    ...serverInfoMembers(account),
    ...signInMembers({
      ...owners,
      endWork,
      finishWriting,
      bindProfile: profile.bind,
      onSignedIn: () => void registry.resumeTurns(true),
    }),
    ...registrationMembers(account),
    ...profile.members,
    ...ownAvatarMembers(account),
    ...accountDeletionMembers(account),
    ...serviceMembers({ account, refreshUserData, outside }),

    ...appearance.members,
    ...settings.members,
    ...cloudChatHintMembers(chats),
    ...speechQuotaMembers(account),

    ...sessionList,
    ...lifecycle,
    ...chatPreferenceMembers({ ...owners, llmSessions, getAgentBootstrap }),
    ...chatWorkspaces,
    ...homes,
    ...shareForkMembers(account, lifecycle),
    ...lastWordsMembers({ ...owners, listing, sync }),
    onUnsentWords: gone.onUnsentWords,
    onChatGone: gone.onChatGone,
    pollCloudSession: sync.poll,
    refreshCloudSession: (chatId, onFailure) =>
      sync.load(chatId, (error) => {
        account.recordRefusal(error)
        onFailure?.(error)
      }),
    loadOlderMessages: sync.loadOlder,
    async listCloudSessions() {
      if (!(await registry.ensureFresh())) throw new Error('The chats could not be listed.')
    },
    setFocusedCloudSessionId: (sessionId) => news.focus(sessionId),
    releaseMemoryPressure: (reason) => memory.release(reason),
    workspaceFS: workspaces,
    getChatMediaImageCacheStats: getMediaImageCacheStats,
    clearChatMediaImageCache: clearMediaImageCache,
    getSessionStorageDiagnostics: () => ({
      sessionCount: chats.all().length,
      ...chats.diagnostics,
      ...registry.lastRecovery(),
    }),
    finishWriting,
    whenChatsSaved: () => chats.whenSaved(),

    sendChat,
    runningTurns: turns.store,
    isSessionTurnActive: (sessionId) => turns.isRunning(sessionId),
    onChatStream: turns.onEvent,
    ...control,
    ...sessionRewindMembers({ ...owners, sync, log }),
    ...failedSendMembers({ ...owners, sync, stops, freeChat, sendChat }),
    ...freeChat.members,
    ...debt.members,

    ...chatInteractionMembers({ ...owners, questions, sync }),
    ...agentQuestionMembers(account, askUserStore, permissionStore),
    ...artifacts.members,
    onReminderOpen: reminders.onReminderOpen,

    ...notes,
    ...outside,
    ...orbelMembers({ ...owners, homes }),

    ...desktopStubMembers(getAgentBootstrap),
    ...desktopNoteStubMembers(notes),
  }

  const background = backgroundTurns(chats, turns, registry, debt)
  beginAppLife({
    ...owners,
    registry,
    news,
    background,
    finishWriting,
    refreshUserData,
    refreshOrbelRoster: client.refreshOrbelRoster,
    bindProfile: profile.bind,
  })
  return { ...owners, client, sync, registry, streams, news, reminders, background }
}
