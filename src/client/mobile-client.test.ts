import { expect, test, vi } from 'vitest'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { loadCredentials } from '@/platform/credentials/credentials'
import { getHost, setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { openClient } from './open-client'

/** What the screens may call, here and in the desktop app. */
const SHARED_MEMBERS = `
  sendChat continueChat stopChat truncateSessionLocal rewindSession isSessionTurnActive
  onChatStream deleteFailedSend resendFailedSend setSessionFreeChat setSessionChatPrefs
  insertFreeChatMessage evaluateFreeChatInterrupt discardFreeChatInFlight repayFreeChat
  respondToChatInteraction reactToChatMessage saveSecretRequest confirmSecretImport
  deferCloudAskUser createSession getSession getSessionSync deleteSession forkShare
  openCloudTaskSession openCloudLaneSession openCloudOrbelHome peekCloudOrbelHomeSync
  markCloudSessionRead archiveCloudOrbel handleShareForkDeepLinkUrl onShareForkDeepLink
  peekShareForkDeepLink clearShareForkDeepLink getAgentBootstrap pollCloudSession
  loadOlderMessages renameSession setSessionPinned setSessionArchived onSessionUpdated
  onSessionsListChanged releaseMemoryPressure setFocusedCloudSessionId
  getSessionStorageDiagnostics copySessionId isCloudChatSession canUseCloudChat
  getPreferCloudChat setPreferCloudChat shouldSuggestCloudChat dismissCloudChatSuggestion
  shouldShowCloudInterruptBanner dismissCloudInterruptBanner controlCloudSubagentJob
  resumeCloudSubagentJob postCloudPackComments readCloudWorkspaceText refreshCloudWorkspace
  workspaceRead workspaceWrite workspaceList workspaceDelete ensureSessionWorkspace
  listSessionWorkspace readSessionWorkspace getSessionWorkspaceFileUrl
  prepareSessionWorkspaceHtml setSessionWorkspace openSessionPresentation
  openWorkspacePresentation openVaultPresentation openPresentation openWebPreview openExternal
  assertVaultReady vaultList vaultDiskUsage vaultNoteIndex vaultRead readFileForDisplay
  vaultGetMediaUrl vaultReadImage vaultOpenPath vaultWrite vaultWriteBytes vaultWriteImage
  vaultMkdir vaultCreateUntitled vaultDelete vaultDuplicate vaultRename vaultPromoteConflictCopy
  vaultMovePreview vaultMove vaultSearch vaultBacklinks vaultImageBacklinks getVaultSettings
  getVaultClaimStatus getVaultSyncStatus onVaultSyncStatusChanged vaultSyncNow
  vaultSyncPrioritize vaultSyncReupload vaultForceRestoreFromRemote vaultGraph vaultTagIndex
  vaultNotesByTag rebuildVaultMetadataCache getVaultMetadataCacheStatus vaultScanTempFiles
  vaultCleanTempFiles vaultNextImageName vaultCopyImage vaultReveal revealPath
  onVaultMoveProgress onVaultFilesChanged setVaultSettings resolveVaultClaim
  onVaultClaimStatusChanged login loginWithSms logout refreshUserData refreshAvailableModels
  sendLoginSms sendRegisterSms registerWithPhone registerWithEmail resendActivation
  getRegisterOptions getAuthState getAuthStateSync onAuthStateChanged onAuthFailure checkAuth
  getAvailableModels uploadAvatar resolveAvatarUrl getServerUrl getEnvConfig getAppVersion
  getPlatform getServerVersion getAccountDeletionRequest requestAccountDeletion
  cancelAccountDeletionRequest listCreditGrants getCreditGrantDetail claimCreditGrant
  dismissCreditGrant listFeedbackFeed listMyFeedback getFeedbackDetail createFeedback
  replyFeedback deleteFeedback getTheme getThemeSync setTheme setColorPalette onThemeChanged
  getLocale getLocaleSync getResolvedLocale setLocale onLocaleChanged getChatSettings
  setChatSettings getOrbelMemorySettings setOrbelMemorySettings getHarnessSettings
  setHarnessSettings getChatMaxImages setChatMaxImages getAsrStatus isAsrFeatureAvailable
  isAsrQuotaExceeded getAsrCredentialAuth setAsrStatus noteAsrCredentialIssued
  getChatMediaImageCacheStats clearChatMediaImageCache listCloudOrbels listCloudOrbelsPage
  listArchivedCloudOrbels getCloudOrbelCatalog createCloudOrbel updateCloudOrbel
  deleteCloudOrbel getCloudOrbelDetails getCloudOrbelSoul putCloudOrbelSoul
  browseCloudOrbelMemory readCloudOrbelMemoryFile uploadCloudOrbelAvatar clearCloudOrbelAvatar
  startCloudOrbelNap cancelCloudOrbelNap startCloudOrbelDreaming cancelCloudOrbelDreaming
  getOrbelLanes updateOrbelLaneModel getCloudButler ensureCloudButler getCloudButlerSettings
  updateCloudButlerSettings listMemoryCardItems addAboutMeItem updateMemoryCardItem
  deleteMemoryCardItem listMemoryCardItemEvents undoMemoryCardEvent listMemoryCardSuggestions
  setMemoryCardSharing listMemoryCardTurnEvents getPaperclipConnector updatePaperclipSettings
  deletePaperclipConnector startPaperclipProvision pollPaperclipProvision
  completePaperclipProvision cancelPaperclipProvision connectPaperclipManually
  testPaperclipConnector rotatePaperclipToken startPaperclipJoin pollPaperclipJoin
  cancelPaperclipJoin listCloudTimers setCloudTimerEnabled deleteCloudTimer onReminderOpen
  getPermissionSummary respondToPermission removePermissionRule onPermissionRequest
  getAskUserSummary respondToAskUser onAskUserRequest onAskUserCleared fetchSecretPasteWarning
  recordSecretPasteDecision cloudSecrets getBrowserEgress setBrowserEgressRoute
  setBrowserEgressFailPolicy onBrowserEgressStatus miniprogRequest miniprogMapTile
  miniprogImportPackage miniprogOpenTaskChat getUpdateStatus checkForUpdates
  downloadAndInstallUpdate quitAndInstallUpdate setUpdateAutoRestartWhenIdle openUpdateDownload
  onUpdateStatus runWindowControl popupApplicationMenu growWindowRight getApplicationMenuItems
  isWindowMaximized onWindowMaximizeChanged onOpenSettings getHtmlPreviewConsent
  resolveHtmlPreviewUrl openHtmlPreview openPdfPreview openMarkdownPreview
  getSecureStorageStatus authorizeSecureStorage denySecureStorage createOrbel updateOrbel
  archiveOrbel deleteOrbel listArchivedOrbels listOrbelClones createOrbelClone endOrbelClone
  getOrbelSoul previewOrbelGreeting setMaxConcurrentChatTurns saveModel setModelPurpose
  setDefaultMainModel setDefaultAuxiliaryModel setDefaultSummaryModel resetModelApiUsage
  createWorkspace revealWorkspace deleteWorkspace saveSkillConfiguration pickWorkspaceDirectory
  getEvalCatalog getEvalRuns startEval rerunEval rerunEvalCase pauseEval resumeEval stopEval
  getEvalRun setEvalRunTag rejudgeEvalJudge rejudgeEvalConsolidation openEvalReport
  copyEvalRunId deleteEvalRun onEvalStream getAutomationSummary deleteScheduledTask
  saveScheduledTask runScheduledTaskNow openDebugInspector setIframeOverlay getSessionLogs
  saveIframeContent onIframeOverlayCollapse onDebugLogEntry
`

const DESKTOP_ONLY = `
  setBrowserEgressDevice getOrbelDetails startOrbelNap startOrbelDreaming
  cancelOrbelMemoryActivity readOrbelMemoryFile resolveLocalOrbelMemoryCards
  listOrbelInProgressIdentities miniprogTrial miniprogLocalCall miniprogLocalJobRuns
  miniprogWebLogin miniprogExportPackage
`

const namesIn = (text: string) => text.trim().split(/\s+/)

test('the client has every member of the shared interface', async () => {
  for (const level of ['log', 'info', 'warn'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined)
  }
  stubLocalStorage()
  setHost(createMemoryHost())
  const { client } = openClient(await loadCredentials(getHost().credentials))

  const missing = namesIn(SHARED_MEMBERS).filter(
    (name) => typeof Reflect.get(client, name) !== 'function',
  )
  expect(missing).toEqual([])
  expect(namesIn(DESKTOP_ONLY).filter((name) => name in client)).toEqual([])
})
