import { useEffect, useMemo } from 'react'
import { resolveSignedInMediaUrl } from '@/api/media/media-resolver'
import { alertUser } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Translate } from '@/foundation/i18n/translate'
import { failureText } from '@/foundation/network/failure-text'
import type { ArtifactMirrorItem } from '@/foundation/records/chat-records'
import { type Store, useOwnStore, useStore } from '@/foundation/state/store'
import { mimeTypeForPath } from '@/foundation/values/file-kinds'
import type { DeliveredFile } from '@/talk/delivery/DeliveryContext'
import { canOpenCloudFile, isOnItsWay } from '@/talk/files/cloud-file-state'
import { isHtmlFile, isPresentationFile } from '@/talk/files/file-types'
import { toWorkspaceRelativePath } from '@/vault/workspace/artifact-mirror-manifest'
import { deliveryMediaKind } from '@/vault/workspace/delivered-files'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { openChatId } from '../state/chat-screen-state'
import {
  type ArtifactPreviewState,
  type LinkViewerState,
  readPreview,
  vaultSource,
  workspaceSource,
} from './read-preview'

/** What covers the conversation. */
export interface OpenFiles {
  preview: ArtifactPreviewState | null
  linkViewer: LinkViewerState | null
}

export const NOTHING_OPEN: OpenFiles = { preview: null, linkViewer: null }

/** Opens what a chat touched, made or cites: over the conversation, in the notes or outside. */
export interface FileOpening {
  store: Store<OpenFiles>
  /** With content, shows that instead of reading the file. */
  openArtifact: (path: string, isVault: boolean, content?: string) => Promise<void>
  openWorkspaceItem: (item: ArtifactMirrorItem) => Promise<void>
  openFile: (path: string, isVault: boolean) => void
  openWikilink: (target: string) => void
  /** Rejects when the file can't be opened, for its card to say so. */
  openDeliveryFile: (file: DeliveredFile) => Promise<void>
  openLinkViewer: (url: string) => void
  closePreview: () => void
  closeAll: () => void
}

export function createFileOpening(
  { client, openVaultFile, store: chats }: ChatScreenCore,
  store: Store<OpenFiles>,
  t: Translate,
): FileOpening {
  /** The newest request wins, and none opens a file after the user has closed it or left. */
  let newest = 0
  const show = (preview: ArtifactPreviewState | null) => store.set({ preview })

  async function openPresentation(path: string, isVault: boolean): Promise<void> {
    const { selectedId } = chats.get()
    try {
      if (isVault) await client.openVaultPresentation(path)
      else if (selectedId) await client.openSessionPresentation(selectedId, path)
      else await client.openWorkspacePresentation(path)
    } catch (error) {
      await alertUser(failureText(t, error) || t('mobile.artifact.open_ppt_failed'))
    }
  }

  async function openWorkspacePage(sessionId: string, path: string): Promise<void> {
    show({ path, content: '', isVault: false, loading: true })
    await client.prepareSessionWorkspaceHtml(sessionId, path).catch(() => undefined)
  }

  async function openArtifact(path: string, isVault: boolean, content?: string): Promise<void> {
    const request = ++newest
    if (content !== undefined) {
      show({ path, content, isVault: false })
      return
    }
    if (isPresentationFile(path)) return openPresentation(path, isVault)

    const { selectedId } = chats.get()
    const read = async () => {
      if (isVault) return readPreview(path, true, vaultSource(client, path))
      if (!selectedId) throw new Error('No chat is open')
      if (isHtmlFile(path)) await openWorkspacePage(selectedId, path)
      return readPreview(path, false, workspaceSource(client, selectedId, path))
    }
    const preview = await read().catch(() => ({ path, content: '', isVault, failed: true }))
    if (request === newest) show(preview)
  }

  async function openRemote({ path, ref, mimeType }: ArtifactMirrorItem): Promise<void> {
    const request = ++newest
    const shownPath = toWorkspaceRelativePath(path) ?? path
    const mediaKind = deliveryMediaKind(shownPath, mimeType) ?? undefined
    const previewUrl = await resolveSignedInMediaUrl(ref).catch(() => undefined)
    if (request !== newest) return
    show({
      path: shownPath,
      content: '',
      isVault: false,
      mediaKind,
      mimeType: mimeTypeForPath(shownPath) ?? mimeType,
      previewUrl,
      binary: !mediaKind,
    })
  }

  async function openWorkspaceItem(item: ArtifactMirrorItem): Promise<void> {
    if (item.downloadState === 'ready' && item.localPath) await openArtifact(item.localPath, false)
    else if (item.downloadState === 'remote') await openRemote(item)
  }

  /**
   * Whoever taps a file as soon as they see it is faster than the file, which is still on its way. Gives
   * null to who does something else meanwhile: it would open over that.
   */
  function arrivalOf(id: string | undefined): Promise<ArtifactMirrorItem | undefined | null> {
    const find = () => chats.get().openChat?.workspaceArtifacts?.find((item) => item.id === id)
    return new Promise((resolve) => {
      const waiting = new AbortController()
      const end = (item: ArtifactMirrorItem | undefined | null) => {
        stop()
        waiting.abort()
        resolve(item)
      }
      const look = () => {
        const item = find()
        if (!item || !isOnItsWay(item)) end(item)
      }
      const stop = chats.subscribe(look)
      // Whoever only scrolls still wants it.
      for (const type of ['click', 'keydown']) {
        window.addEventListener(type, () => end(null), { capture: true, signal: waiting.signal })
      }
      look()
    })
  }

  return {
    store,
    openArtifact,
    openWorkspaceItem,

    openFile(path, isVault) {
      if (isVault) openVaultFile(path)
      else void openArtifact(path, false)
    },

    openWikilink(target) {
      const note = target.trim()
      openVaultFile(/\.md$/i.test(note) ? note : `${note}.md`)
    },

    async openDeliveryFile({ ref, workspaceFile }) {
      const request = ++newest
      const item = await arrivalOf(workspaceFile?.id)
      if (item === null || request !== newest) return
      if (item && canOpenCloudFile(item)) {
        await openWorkspaceItem(item)
      } else {
        await client.openWebPreview(await resolveSignedInMediaUrl(ref))
      }
    },

    openLinkViewer(url) {
      if (isForeignPage(url)) store.set({ linkViewer: { url, fullscreen: false } })
    },

    closePreview() {
      newest++
      show(null)
    },

    closeAll() {
      newest++
      store.set(NOTHING_OPEN)
    },
  }
}

/** Pages of the app's own address would reach all that it stores. */
function isForeignPage(address: string): boolean {
  try {
    const { protocol, origin } = new URL(address)
    return /^https?:$/.test(protocol) && origin !== location.origin
  } catch {
    return false
  }
}

/** For `FileLayers`, which shows what is open. */
export function useFileOpening(core: ChatScreenCore): FileOpening {
  const { t } = useI18n()
  const store = useOwnStore<OpenFiles>(() => NOTHING_OPEN)
  const files = useMemo(() => createFileOpening(core, store, t), [core, store, t])

  const openId = useStore(core.store, openChatId)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever another chat opens, or none
  useEffect(() => files.closeAll, [files, openId])
  return files
}
