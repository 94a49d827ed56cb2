import { APP_VERSION } from '@/foundation/build-config'
import type { Unsubscribe } from '@/foundation/state/listeners'
import { platformName } from '@/platform/platform-name'
import type { AgentBootstrap } from './chats/session-records'
import type { VaultListingMembers } from './notes/vault-listing'

/** Stands for a member that only a desktop has a use for, whatever it is called with. */
type Stub<Result> = (...input: unknown[]) => Promise<Result>

const nothing: Stub<void> = async () => undefined

const gives =
  <Result>(answer: () => Result | Promise<Result>): Stub<Result> =>
  async () =>
    answer()

const fails =
  (message: string): Stub<never> =>
  async () => {
    throw new Error(message)
  }

/** For news that never come. */
const neverTells =
  (..._input: unknown[]): Unsubscribe =>
  () =>
    undefined

const updateStatus = gives(() => ({
  state: 'unsupported',
  currentVersion: APP_VERSION,
  error: 'Mobile uses app store updates.',
}))

const SAFE_PLACES = { ios: 'keychain', android: 'keystore', web: 'browser' }

const secureStorageStatus = gives(() => ({
  platform: platformName,
  backend: SAFE_PLACES[platformName],
  requiresUserAuthorization: false,
  consent: 'granted',
  ready: true,
  authTokenPersistence: 'app_wrapped',
}))

const emptyList = gives((): never[] => [])
const noTasks = gives(() => ({ tasks: [], runs: [] }))
const noClones = fails('Orbel clones are not available on mobile yet.')
const noAutomation = fails('Automation is not available on mobile.')
const notImplemented = fails('Not implemented')

export type DesktopStubMembers = ReturnType<typeof desktopStubMembers>

/** The screens are shared with the desktop app: a phone answers what only a desktop can do. */
export function desktopStubMembers(getAgentBootstrap: () => Promise<AgentBootstrap>) {
  const unchanged = gives(getAgentBootstrap)

  return {
    getUpdateStatus: updateStatus,
    checkForUpdates: updateStatus,
    downloadAndInstallUpdate: updateStatus,
    quitAndInstallUpdate: updateStatus,
    setUpdateAutoRestartWhenIdle: updateStatus,
    onUpdateStatus: neverTells,

    runWindowControl: nothing,
    popupApplicationMenu: nothing,
    growWindowRight: gives(() => 0),
    getApplicationMenuItems: emptyList,
    isWindowMaximized: gives(() => false),
    onWindowMaximizeChanged: neverTells,
    onOpenSettings: neverTells,

    getHtmlPreviewConsent: gives(() => ({ alwaysAccepted: true })),
    resolveHtmlPreviewUrl: async ({ path }: { path: string }) => ({ url: '', path, mtimeMs: 0 }),
    openHtmlPreview: nothing,
    openPdfPreview: nothing,
    openMarkdownPreview: nothing,

    getSecureStorageStatus: secureStorageStatus,
    authorizeSecureStorage: secureStorageStatus,
    denySecureStorage: secureStorageStatus,

    createOrbel: fails(
      'Local Orbel summoning is not available on mobile. Use a cloud Orbel instead.',
    ),
    updateOrbel: unchanged,
    archiveOrbel: unchanged,
    deleteOrbel: unchanged,
    listArchivedOrbels: emptyList,
    listOrbelClones: emptyList,
    createOrbelClone: noClones,
    endOrbelClone: noClones,
    getOrbelSoul: gives(() => ''),
    previewOrbelGreeting: async ({ name, soul }: { name: string; soul: string }) => ({
      composedSoul: soul,
      greeting: `你好，我是${name.trim() || 'Orbel'}。`,
    }),

    setMaxConcurrentChatTurns: unchanged,
    saveModel: unchanged,
    setModelPurpose: unchanged,
    setDefaultMainModel: unchanged,
    setDefaultAuxiliaryModel: unchanged,
    setDefaultSummaryModel: unchanged,
    resetModelApiUsage: unchanged,

    async createWorkspace({ name }: { name: string }) {
      const now = new Date().toISOString()
      const times = { createdAt: now, updatedAt: now }
      return { id: 'w1', name, directory: '', isAnonymous: false, ...times }
    },
    revealWorkspace: nothing,
    deleteWorkspace: unchanged,
    saveSkillConfiguration: unchanged,
    pickWorkspaceDirectory: noAutomation,

    getEvalCatalog: gives(() => ({ available: false, suites: [] })),
    getEvalRuns: emptyList,
    startEval: notImplemented,
    rerunEval: notImplemented,
    rerunEvalCase: notImplemented,
    pauseEval: notImplemented,
    resumeEval: notImplemented,
    stopEval: notImplemented,
    getEvalRun: notImplemented,
    setEvalRunTag: notImplemented,
    rejudgeEvalJudge: notImplemented,
    rejudgeEvalConsolidation: notImplemented,
    openEvalReport: nothing,
    copyEvalRunId: nothing,
    deleteEvalRun: nothing,
    onEvalStream: neverTells,

    getAutomationSummary: noTasks,
    deleteScheduledTask: noTasks,
    saveScheduledTask: noAutomation,
    runScheduledTaskNow: noAutomation,

    openDebugInspector: nothing,
    setIframeOverlay: nothing,
    getSessionLogs: emptyList,
    saveIframeContent: gives(() => ({ saved: false })),
    onIframeOverlayCollapse: neverTells,
    onDebugLogEntry: neverTells,
  }
}

export type DesktopNoteStubMembers = ReturnType<typeof desktopNoteStubMembers>

/** What the desktop app does with notes beyond the phone's. */
export function desktopNoteStubMembers(client: Pick<VaultListingMembers, 'vaultNoteIndex'>) {
  return {
    vaultGraph: gives(() => ({ nodes: [], edges: [], builtAt: null })),
    vaultTagIndex: emptyList,
    vaultNotesByTag: emptyList,
    rebuildVaultMetadataCache: gives(async () => ({
      noteCount: (await client.vaultNoteIndex()).length,
      builtAt: new Date().toISOString(),
    })),
    getVaultMetadataCacheStatus: gives(() => ({
      state: 'absent',
      noteCount: null,
      builtAt: null,
      path: '',
    })),
    vaultScanTempFiles: emptyList,
    vaultCleanTempFiles: gives(() => ({ deleted: [], freedBytes: 0 })),
    vaultNextImageName: gives(() => 'img.png'),
    vaultCopyImage: nothing,
    vaultReveal: nothing,
    revealPath: nothing,
    onVaultMoveProgress: neverTells,
  }
}

/** A phone has none of these: the screens look for them before they offer what needs them. */
type DesktopOnlyName =
  | 'setBrowserEgressDevice'
  | 'getOrbelDetails'
  | 'startOrbelNap'
  | 'startOrbelDreaming'
  | 'cancelOrbelMemoryActivity'
  | 'readOrbelMemoryFile'
  | 'resolveLocalOrbelMemoryCards'
  | 'listOrbelInProgressIdentities'
  | 'miniprogTrial'
  | 'miniprogLocalCall'
  | 'miniprogLocalJobRuns'
  | 'miniprogWebLogin'
  | 'miniprogExportPackage'

export type DesktopOnlyMembers = {
  [Name in DesktopOnlyName]?: (...input: unknown[]) => Promise<unknown>
}
