import { listCloudArtifacts } from '@/api/chat/cloud-sessions'
import type { CloudAuth } from '@/api/http/client-headers'
import { nativeFetch } from '@/api/http/native-http'
import { resolveMediaUrl } from '@/api/media/media-resolver'
import type { ArtifactMirrorItem, TurnArtifact } from '@/foundation/records/chat-records'
import { isRecord } from '@/foundation/values/json-values'
import { phoneHttp } from '@/platform/host'
import { systemClock } from '../clock'
import { readBody } from '../files/url-transfer'
import type { VaultFileSystem } from '../files/vault-file-system'
import { PHONE_LIMIT_MS, SilentServerError, type Watch, whileHeardOf } from '../wire/heard-of'
import {
  type ArtifactMirrorManifest,
  byPath,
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
  /** Which reply delivered each file, by the file's id; the server's list does not say. */
  messageIds: Map<string, string>
  downloads: { artifact: TurnArtifact; done: Promise<ArtifactMirrorItem[]> }[]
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
      messageIds: new Map(),
      downloads: [],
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
    const messageId = chat.messageIds.get(artifact.id)
    const item = toMirrorItem(artifact, { ...state, messageId })
    return this.setItems(chat, upsertMirrorItem(chat.items, item))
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
    const before = chat.items
    const listing = await onTwoLines(() => listCloudArtifacts(auth, serverSessionId)).catch(
      (error) => console.warn('[mobile-cloud-workspace] list failed:', error),
    )
    if (!listing) return null
    const manifest = await readManifest(chat)
    const artifacts = listing.enabled ? withLaterChanges(listing.artifacts, before, chat.items) : []
    artifacts.sort(byPath)
    const diff = diffArtifactMirror(artifacts, manifest)
    const current = new Set(diff.unchanged)
    chat.snapshots = listing.enabled ? listing.snapshots.filter(isSnapshot) : []
    this.setItems(
      chat,
      artifacts.map((artifact) => {
        const messageId = chat.messageIds.get(artifact.id)
        const localPath = toWorkspaceRelativePath(artifact.path)
        return current.has(artifact) && localPath
          ? toMirrorItem(artifact, { downloadState: 'ready', localPath, messageId })
          : toMirrorItem(artifact, { downloadState: waitingState(artifact), messageId })
      }),
    )
    return diff
  }

  private async copyChanges(chat: MirroredChat, diff: MirrorDiff): Promise<void> {
    const manifest = await readManifest(chat)
    for (const { path } of diff.deletes) await chat.copies.remove(path)
    for (const artifact of diff.downloads) {
      if (!this.isWanted(chat, artifact)) continue
      if (isStreamOnlyArtifact(artifact)) await removeStaleCopy(artifact, chat, manifest)
      else await this.download(chat, artifact)
    }
    if (!this.isCurrent(chat)) return
    await chat.copies.changeManifest(() => mirrorManifestFromItems(chat.items))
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
    if (messageId) chat.messageIds.set(artifact.id, messageId)
    const previousPath = previousArtifactPath(chat.items, artifact)
    if (previousPath) await chat.copies.remove(previousPath)
    const manifest = await readManifest(chat)
    const isStreamed = isStreamOnlyArtifact(artifact)
    if (isStreamed) await removeStaleCopy(artifact, chat, manifest)
    const [, items] = await Promise.all([
      // Before the download, which the app may not outlive: nobody else knows the file's reply.
      rememberCopy(chat, artifact, { notMirrored: true }),
      isStreamed
        ? this.setItem(chat, artifact, { downloadState: 'remote' })
        : this.download(chat, artifact),
    ])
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
    for (const item of media) await this.download(chat, item)
  }

  /** The list and the running turn often name one file at once: it is downloaded once. */
  private download(chat: MirroredChat, artifact: TurnArtifact): Promise<ArtifactMirrorItem[]> {
    const running = chat.downloads.find((download) => isSameRevision(download.artifact, artifact))
    if (running) return running.done
    const done = this.copy(chat, artifact).finally(() => {
      chat.downloads = chat.downloads.filter((download) => download.done !== done)
    })
    chat.downloads.push({ artifact, done })
    return done
  }

  private async copy(chat: MirroredChat, artifact: TurnArtifact): Promise<ArtifactMirrorItem[]> {
    const auth = this.host.getAuth()
    const localPath = toWorkspaceRelativePath(artifact.path)
    const fail = (downloadError: string) =>
      this.setItem(chat, artifact, { downloadState: 'error', downloadError })
    if (!auth) return fail('Not signed in')
    if (!localPath) return fail('Invalid workspace path')
    const known = chat.items.find((item) => isSameRevision(item, artifact))
    if (known?.downloadState === 'ready') return this.setCopied(chat, artifact, localPath)

    const isWanted = () => this.isWanted(chat, artifact)
    this.setItem(chat, artifact, { downloadState: 'downloading' })
    try {
      const isCopied = await onTwoLines(async (watch) => {
        const isStillWanted = () => isWanted() && !watch.signal.aborted
        const url = await resolveMediaUrl(artifact.ref, auth)
        return isStillWanted() && chat.copies.download(artifact.path, url, isStillWanted, watch)
      })
      if (!isCopied) return chat.items
    } catch (error) {
      console.warn('[mobile-cloud-workspace] download failed:', artifact.path, error)
      if (!isWanted()) return chat.items
      return fail((error instanceof Error && error.message) || 'Download failed')
    }
    return this.setCopied(chat, artifact, localPath)
  }

  private async setCopied(chat: MirroredChat, artifact: TurnArtifact, localPath: string) {
    const items = this.setItem(chat, artifact, { downloadState: 'ready', localPath })
    await rememberCopy(chat, artifact)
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
    return onTwoLines(async (watch) => fetchArtifactText(await resolveMediaUrl(ref, auth), watch))
  }
}

/** Lines die without a word. What is silent for a minute is tried once more, on another one. */
async function onTwoLines<Result>(load: (watch: Watch) => Promise<Result>): Promise<Result> {
  const { signal } = new AbortController()
  const loadOnce = () => whileHeardOf({ host: systemClock, signal }, load)
  try {
    return await loadOnce()
  } catch (error) {
    if (error instanceof SilentServerError) return loadOnce()
    throw error
  }
}

async function fetchArtifactText(url: string, { signal, onProgress }: Watch): Promise<string> {
  const isByPhone = phoneHttp() !== null
  if (isByPhone) onProgress(PHONE_LIMIT_MS)
  const answer = isByPhone
    ? await nativeFetch(url, { method: 'GET' })
    : await fetch(url, { cache: 'no-store', signal })
  if (!answer.ok) throw new Error(`Download failed (${answer.status})`)
  if (!(answer instanceof Response)) return answer.text()
  return new TextDecoder().decode(await readBody(answer, onProgress))
}

function waitingState(artifact: TurnArtifact): 'remote' | 'pending' {
  return isStreamOnlyArtifact(artifact) ? 'remote' : 'pending'
}

/** Which reply delivered a file is known from its turn, and after a restart from the manifest. */
async function readManifest({ copies, messageIds }: MirroredChat): Promise<ArtifactMirrorManifest> {
  const manifest = await copies.readManifest()
  for (const { id, messageId } of manifest.artifacts) {
    if (messageId && !messageIds.has(id)) messageIds.set(id, messageId)
  }
  return manifest
}

function rememberCopy(
  { copies, messageIds }: MirroredChat,
  artifact: TurnArtifact,
  options?: { notMirrored: boolean },
): Promise<void> {
  const entry = { ...artifact, messageId: messageIds.get(artifact.id) }
  return copies.changeManifest((manifest) => upsertManifestEntry(manifest, entry, options))
}

/** A running turn goes on writing and deleting files while the list of them is on its way. */
function withLaterChanges(
  listed: TurnArtifact[],
  before: ArtifactMirrorItem[],
  now: ArtifactMirrorItem[],
): TurnArtifact[] {
  const written = now.filter((item) => !before.some((known) => isSameRevision(known, item)))
  const deleted = before.filter(({ id }) => !now.some((item) => item.id === id))
  const changed = new Set([...written, ...deleted].map(({ id }) => id))
  return [...listed.filter(({ id }) => !changed.has(id)), ...written]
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
