import { listCloudArtifacts } from '@/api/chat/cloud-sessions'
import type { CloudAuth } from '@/api/http/client-headers'
import { nativeFetch } from '@/api/http/native-http'
import { resolveMediaUrl } from '@/api/media/media-resolver'
import type { ArtifactMirrorItem, TurnArtifact } from '@/foundation/records/chat-records'
import { isRecord } from '@/foundation/values/json-values'
import { getHost } from '@/platform/host'
import type { VaultFileSystem } from '../files/vault-file-system'
import {
  type ArtifactMirrorManifest,
  diffArtifactMirror,
  isSameRevision,
  isStreamOnlyArtifact,
  type MirrorDiff,
  mirrorManifestFromItems,
  previousArtifactPath,
  removeManifestEntry,
  removeMirrorItem,
  toMirrorItem,
  toWorkspaceRelativePath,
  upsertManifestEntry,
  upsertMirrorItem,
} from './artifact-mirror-manifest'
import type { DeliverySnapshot } from './delivery-resolution'
import { MirroredCopies } from './mirrored-copies'

interface CloudWorkspaceMirrorHost {
  workspaceFS: VaultFileSystem
  /** The chat's folder in the workspace store. */
  sessionWorkspaceRoot(localSessionId: string): string
  getAuth(): CloudAuth | null
  onArtifactsChanged(localSessionId: string, items: ArtifactMirrorItem[]): void
}

interface MirroredChat {
  localSessionId: string
  copies: MirroredCopies
  items: ArtifactMirrorItem[]
  /** Nothing is known of the files until the server has told them. */
  areItemsKnown: boolean
  snapshots: DeliverySnapshot[]
  /** Ends as soon as the listing is known; stays set until the copies are in line with it. */
  listing: Promise<ArtifactMirrorItem[]> | null
  wantsRerun: boolean
}

type ItemState = Parameters<typeof toMirrorItem>[1]

/**
 * Keeps copies of the files that a cloud chat's agent wrote, so that they open at once and a page
 * finds its neighbours. Sound and film stay on the server.
 */
export class CloudWorkspaceMirror {
  private readonly chats = new Map<string, MirroredChat>()

  constructor(private readonly host: CloudWorkspaceMirrorHost) {}

  getItems(localSessionId: string): ArtifactMirrorItem[] | undefined {
    const chat = this.chats.get(localSessionId)
    return chat?.areItemsKnown ? chat.items : undefined
  }

  getSnapshots(localSessionId: string): DeliverySnapshot[] {
    return this.chats.get(localSessionId)?.snapshots ?? []
  }

  /** Forgets the chat and stops its work; the copies stay. */
  clearSession(localSessionId: string): void {
    this.chats.delete(localSessionId)
  }

  private chatOf(localSessionId: string): MirroredChat {
    const known = this.chats.get(localSessionId)
    if (known && this.isCurrent(known)) return known
    const { workspaceFS, sessionWorkspaceRoot } = this.host
    const chat: MirroredChat = {
      localSessionId,
      copies: new MirroredCopies(workspaceFS, sessionWorkspaceRoot(localSessionId)),
      items: [],
      areItemsKnown: false,
      snapshots: [],
      listing: null,
      wantsRerun: false,
    }
    this.chats.set(localSessionId, chat)
    return chat
  }

  /** False for a chat that was closed, or whose account has signed out since. */
  private isCurrent(chat: MirroredChat): boolean {
    return this.chats.get(chat.localSessionId) === chat && chat.copies.isInPlace()
  }

  /** False for a file that has changed again, or was deleted, since its copy was asked for. */
  private isWanted(chat: MirroredChat, artifact: TurnArtifact): boolean {
    return this.isCurrent(chat) && chat.items.some((item) => isSameRevision(item, artifact))
  }

  private setItems(chat: MirroredChat, items: ArtifactMirrorItem[]): ArtifactMirrorItem[] {
    if (!this.isCurrent(chat)) return chat.items
    chat.items = items
    chat.areItemsKnown = true
    this.host.onArtifactsChanged(chat.localSessionId, items)
    return items
  }

  private setItem(chat: MirroredChat, artifact: TurnArtifact, state: ItemState) {
    return this.setItems(chat, upsertMirrorItem(chat.items, toMirrorItem(artifact, state)))
  }

  /**
   * Brings the copies in line with the server's list, and gives that list before the downloads
   * begin. Calls during a run join it, and cause one more run.
   */
  reconcileSession(ids: {
    localSessionId: string
    serverSessionId: string
  }): Promise<ArtifactMirrorItem[]> {
    const chat = this.chatOf(ids.localSessionId)
    if (chat.listing) {
      chat.wantsRerun = true
      return chat.listing
    }
    const warn = (error: unknown) => {
      console.warn('[mobile-cloud-workspace] reconcile failed:', error)
      return null
    }
    const diff = this.list(chat, ids.serverSessionId).catch(warn)
    chat.listing = diff.then(() => chat.items)
    diff
      .then((known) => known && this.copyChanges(chat, known))
      .catch(warn)
      .then(() => {
        const wantsRerun = chat.wantsRerun && this.isCurrent(chat)
        Object.assign(chat, { listing: null, wantsRerun: false })
        if (wantsRerun) void this.reconcileSession(ids)
      })
    return chat.listing
  }

  private async list(chat: MirroredChat, serverSessionId: string): Promise<MirrorDiff | null> {
    const auth = this.host.getAuth()
    if (!auth) {
      this.setItems(chat, [])
      return null
    }
    const listing = await listCloudArtifacts(auth, serverSessionId).catch((error) =>
      console.warn('[mobile-cloud-workspace] list failed:', error),
    )
    if (!listing) return null
    const artifacts = listing.enabled ? listing.artifacts : []
    const manifest = await chat.copies.readManifest()
    const diff = diffArtifactMirror(artifacts, manifest)
    const current = new Set(diff.unchanged)
    chat.snapshots = listing.enabled ? listing.snapshots.filter(isSnapshot) : []
    this.setItems(
      chat,
      artifacts.map((artifact) => {
        const messageId = messageIdOf(artifact, chat, manifest)
        const localPath = toWorkspaceRelativePath(artifact.path)
        return current.has(artifact) && localPath
          ? toMirrorItem(artifact, { downloadState: 'ready', localPath, messageId })
          : toMirrorItem(artifact, { downloadState: waitingState(artifact), messageId })
      }),
    )
    return diff
  }

  private async copyChanges(chat: MirroredChat, diff: MirrorDiff): Promise<void> {
    const manifest = await chat.copies.readManifest()
    for (const { path } of diff.deletes) await chat.copies.remove(path)
    for (const artifact of diff.downloads) {
      if (!this.isWanted(chat, artifact)) continue
      if (isStreamOnlyArtifact(artifact)) await removeStaleCopy(artifact, chat, manifest)
      else await this.download(chat, artifact, messageIdOf(artifact, chat, manifest))
    }
    if (this.isCurrent(chat)) await chat.copies.writeManifest(mirrorManifestFromItems(chat.items))
  }

  /** For a file that a running turn has just written. */
  async upsertAndDownload({
    localSessionId,
    artifact,
    messageId,
  }: {
    localSessionId: string
    artifact: TurnArtifact
    messageId?: string
  }): Promise<ArtifactMirrorItem[]> {
    const chat = this.chatOf(localSessionId)
    const previousPath = previousArtifactPath(chat.items, artifact)
    if (previousPath) await chat.copies.remove(previousPath)
    if (!isStreamOnlyArtifact(artifact)) return this.download(chat, artifact, messageId)

    await removeStaleCopy(artifact, chat, await chat.copies.readManifest())
    const items = this.setItem(chat, artifact, { downloadState: 'remote', messageId })
    await chat.copies.changeManifest((manifest) =>
      upsertManifestEntry(manifest, { ...artifact, messageId }, { notMirrored: true }),
    )
    return items
  }

  /** A page plays the sound and film beside it only from copies. */
  async downloadMediaBeside({
    localSessionId,
    htmlPath,
  }: {
    localSessionId: string
    htmlPath: string
  }): Promise<void> {
    const chat = this.chatOf(localSessionId)
    const page = toWorkspaceRelativePath(htmlPath) ?? ''
    const folder = page.slice(0, page.lastIndexOf('/') + 1)
    const media = chat.items.filter(
      (item) =>
        item.downloadState !== 'ready' &&
        isStreamOnlyArtifact(item) &&
        toWorkspaceRelativePath(item.path)?.startsWith(folder),
    )
    for (const item of media) await this.download(chat, item, item.messageId)
  }

  private async download(
    chat: MirroredChat,
    artifact: TurnArtifact,
    messageId?: string,
  ): Promise<ArtifactMirrorItem[]> {
    const auth = this.host.getAuth()
    const localPath = toWorkspaceRelativePath(artifact.path)
    const fail = (downloadError: string) =>
      this.setItem(chat, artifact, { downloadState: 'error', downloadError, messageId })
    if (!auth) return fail('Not signed in')
    if (!localPath) return fail('Invalid workspace path')

    const isWanted = () => this.isWanted(chat, artifact)
    this.setItem(chat, artifact, { downloadState: 'downloading', messageId })
    try {
      const url = await resolveMediaUrl(artifact.ref, auth)
      if (!isWanted()) return chat.items
      if (!(await chat.copies.download(artifact.path, url, isWanted))) return chat.items
    } catch (error) {
      console.warn('[mobile-cloud-workspace] download failed:', artifact.path, error)
      if (!isWanted()) return chat.items
      return fail((error instanceof Error && error.message) || 'Download failed')
    }
    const items = this.setItem(chat, artifact, { downloadState: 'ready', localPath, messageId })
    await chat.copies.changeManifest((manifest) =>
      upsertManifestEntry(manifest, { ...artifact, messageId }),
    )
    return items
  }

  async deleteArtifact({
    localSessionId,
    artifact,
  }: {
    localSessionId: string
    artifact: TurnArtifact
  }): Promise<ArtifactMirrorItem[]> {
    const chat = this.chatOf(localSessionId)
    await chat.copies.remove(artifact.path)
    await chat.copies.changeManifest((manifest) => removeManifestEntry(manifest, artifact))
    return this.setItems(chat, removeMirrorItem(chat.items, artifact))
  }

  /** From the copy when there is one, else from the server. */
  async readArtifactText({
    localSessionId,
    ref,
  }: {
    localSessionId: string
    ref: string
  }): Promise<string> {
    const chat = this.chatOf(localSessionId)
    const copied = chat.items.find((item) => item.ref === ref && item.downloadState === 'ready')
    const text = copied ? await chat.copies.readText(copied.path).catch(() => null) : null
    if (text !== null) return text
    const auth = this.host.getAuth()
    if (!auth) throw new Error('Not signed in')
    return fetchArtifactText(await resolveMediaUrl(ref, auth))
  }
}

async function fetchArtifactText(url: string): Promise<string> {
  const response = getHost().http
    ? await nativeFetch(url, { method: 'GET' })
    : await fetch(url, { cache: 'no-store' })
  if (!response.ok) throw new Error(`Download failed (${response.status})`)
  return response.text()
}

function waitingState(artifact: TurnArtifact): 'remote' | 'pending' {
  return isStreamOnlyArtifact(artifact) ? 'remote' : 'pending'
}

/** Which reply delivered the file; the server's list does not say. */
function messageIdOf(
  { id }: TurnArtifact,
  chat: MirroredChat,
  manifest: ArtifactMirrorManifest,
): string | undefined {
  const known = [...chat.items, ...manifest.artifacts]
  return known.find((entry) => entry.id === id && entry.messageId)?.messageId
}

/** A page may have needed a copy of an earlier revision. */
async function removeStaleCopy(
  { id }: TurnArtifact,
  chat: MirroredChat,
  manifest: ArtifactMirrorManifest,
): Promise<void> {
  const copied = manifest.artifacts.find((entry) => entry.id === id && !entry.notMirrored)
  if (copied) await chat.copies.remove(copied.path)
}

function isSnapshot(value: unknown): value is DeliverySnapshot {
  return isRecord(value) && typeof value.ref === 'string' && typeof value.path === 'string'
}
