import { alertUser } from '@/foundation/ask'
import { errorText } from '@/foundation/async/error-text'
import { createStore, type Store } from '@/foundation/state/store'
import { getHost } from '@/platform/host'
import { isHtmlFile, isImagePath, isPresentationFile, isSvgFile } from '@/talk/files/file-types'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import { COMPUTER_TEXTS } from '../computer-texts'
import { isHarnessAbortError } from '../link/harness-errors'
import type { HarnessArtifact } from '../link/harness-records'
import type { ComputerCore } from '../screen/computer-core'
import { harnessMirrorFilePath } from './mirror-paths'
import {
  type HarnessMirrorItem,
  HarnessWorkspaceMirror,
  type SessionPlace,
} from './workspace-mirror'

/** The late click of the tap that asked for a file must not call it off. */
const LATE_CLICK_MS = 400

export interface WorkspaceFilePreview {
  path: string
  /** Empty when it is no text. */
  content: string
  previewUrl?: string
}

interface FilesState {
  items: HarnessMirrorItem[]
  preview: WorkspaceFilePreview | null
  /** The file that is on its way, or why it did not come. */
  fetching: { path: string; error?: string } | null
}

export interface WorkspaceFiles {
  store: Store<FilesState>
  open: (item: HarnessMirrorItem) => void
  cancelFetch: () => void
  closePreview: () => void
  /** Follows the session on screen. Returns how to stop. */
  follow: () => () => void
}

const NO_ARTIFACTS: HarnessArtifact[] = []

const NOTHING_OPEN = { preview: null, fetching: null }

const signOf = (artifacts: HarnessArtifact[]) =>
  artifacts.map(({ path, bytes, updatedAt }) => `${path}\n${bytes}\n${updatedAt}`).join('\n')

interface FilesClient {
  workspaceFS: VaultFileSystem
  openWorkspacePresentation: (path: string) => Promise<void>
}

/** The files that a session has on the computer, and those of them that the user looks at. */
export function createWorkspaceFiles(
  { harness, store: screen }: Pick<ComputerCore, 'harness' | 'store'>,
  { workspaceFS, openWorkspacePresentation }: FilesClient,
): WorkspaceFiles {
  const store = createStore<FilesState>({ items: [], ...NOTHING_OPEN })
  const mirror = new HarnessWorkspaceMirror(workspaceFS)
  let fetch: AbortController | null = null
  let openedAt = 0

  function shownPlace(): SessionPlace | null {
    const { catalog, view } = screen.get()
    return catalog && view && { hostDeviceId: catalog.hostDeviceId, sessionId: view.session.id }
  }

  const show = (change: Partial<FilesState>) => {
    openedAt = Date.now()
    store.set(change)
  }

  function endFetch(): void {
    fetch?.abort()
    fetch = null
  }

  async function openCopy(
    { hostDeviceId, sessionId }: SessionPlace,
    localPath: string,
    signal: AbortSignal,
  ) {
    const path = harnessMirrorFilePath(hostDeviceId, sessionId, localPath)
    if (isPresentationFile(localPath)) {
      await openWorkspacePresentation(path).catch((error) =>
        alertUser(errorText(error) || COMPUTER_TEXTS.slidesFailed),
      )
      return
    }
    const content = await workspaceFS.readFileText(path).catch(() => '')
    const needsUrl =
      isImagePath(localPath) || (getHost().http !== null && isPage(localPath, content))
    const previewUrl = needsUrl
      ? await workspaceFS.getMediaUrl(path).catch(() => undefined)
      : undefined
    // The user may have left the task, or chosen another file.
    if (!signal.aborted) show({ preview: { path: localPath, content, previewUrl } })
  }

  async function fetchAndOpen(place: SessionPlace, item: HarnessMirrorItem): Promise<void> {
    endFetch()
    const owner = new AbortController()
    fetch = owner
    const { signal } = owner
    try {
      const copy = await mirror.cachedItem(place, item.path)
      if (signal.aborted) return
      if (copy?.localPath) {
        store.set({ fetching: null })
        await openCopy(place, copy.localPath, signal)
        return
      }
      show({ fetching: { path: item.path } })
      const arrived = await mirror.ensureDownloaded({
        ...place,
        item,
        signal,
        readFile: (sessionId, path, end) => harness.readWorkspaceFile(sessionId, path, end),
        onUpdate: (items) => isShown(place) && store.set({ items }),
      })
      if (signal.aborted) return
      if (arrived?.downloadState !== 'ready' || !arrived.localPath) {
        throw new Error(arrived?.downloadError || COMPUTER_TEXTS.fileUnavailable)
      }
      store.set({ fetching: null })
      await openCopy(place, arrived.localPath, signal)
    } catch (error) {
      if (signal.aborted || isHarnessAbortError(error)) return
      show({ fetching: { path: item.path, error: errorText(error) } })
    } finally {
      if (fetch === owner) fetch = null
    }
  }

  const isShown = (place: SessionPlace) => {
    const shown = shownPlace()
    return shown?.sessionId === place.sessionId && shown.hostDeviceId === place.hostDeviceId
  }

  const isLateClick = () => Date.now() - openedAt < LATE_CLICK_MS

  return {
    store,
    open(item) {
      const place = shownPlace()
      const { fetching } = store.get()
      const isUnderWay = fetching?.path === item.path && !fetching.error
      if (place && !isUnderWay) void fetchAndOpen(place, item)
    },
    cancelFetch() {
      if (isLateClick()) return
      endFetch()
      store.set({ fetching: null })
    },
    closePreview() {
      store.set({ preview: null })
    },

    follow() {
      let shown = { place: '', artifacts: NO_ARTIFACTS, sign: '' }
      const compare = () => {
        const place = shownPlace()
        const artifacts = screen.get().view?.artifacts ?? NO_ARTIFACTS
        const next = { place: JSON.stringify(place), artifacts, sign: shown.sign }
        const isSamePlace = next.place === shown.place
        if (isSamePlace && artifacts === shown.artifacts) return
        next.sign = signOf(artifacts)
        const isSame = isSamePlace && next.sign === shown.sign
        shown = next
        if (!isSamePlace) {
          endFetch()
          store.set({ items: place ? mirror.getItems(place) : [], ...NOTHING_OPEN })
        }
        if (isSame || !place) return
        const onUpdate = (items: HarnessMirrorItem[]) => {
          if (isShown(place)) store.set({ items })
        }
        mirror.sync({ ...place, artifacts, onUpdate }).catch(() => undefined)
      }
      const stopComparing = screen.subscribe(compare)
      const stopListening = harness.subscribe({
        submit({ status, sessionId }, { rewindFromMessageId }) {
          const { catalog } = screen.get()
          if (status !== 'accepted' || !rewindFromMessageId || !catalog) return
          const place = { hostDeviceId: catalog.hostDeviceId, sessionId }
          void mirror.clear(place)
          if (!isShown(place)) return
          endFetch()
          store.set({ items: mirror.getItems(place), ...NOTHING_OPEN })
        },
      })
      return () => {
        stopComparing()
        stopListening()
        endFetch()
      }
    },
  }
}

const isPage = (path: string, content: string) => isHtmlFile(path) || isSvgFile(path, content)
