import type { ArtifactMirrorItem, TurnArtifact } from '@/foundation/records/chat-records'
import { isRecord } from '@/foundation/values/json-values'
import { deliveryMediaKind } from './delivered-files'

/** Remembers between starts which files of a cloud chat have a copy in the chat's folder. */
export const CLOUD_MIRROR_MANIFEST_FILE = '.mirror-manifest.json'

interface ArtifactMirrorEntry {
  id: string
  path: string
  bytes: number
  updatedAt: string
  messageId?: string
  /** The file is known, but no copy matches it. */
  notMirrored?: true
}

export interface ArtifactMirrorManifest {
  version: 1
  artifacts: ArtifactMirrorEntry[]
}

export interface MirrorDiff {
  downloads: TurnArtifact[]
  /** Entries whose copies must go. */
  deletes: ArtifactMirrorEntry[]
  unchanged: TurnArtifact[]
}

type Named = Pick<TurnArtifact, 'id' | 'path'>
type ItemState = Partial<Omit<ArtifactMirrorItem, keyof TurnArtifact>>

/** The path below the chat's folder; null for the folder itself and for a path out of it. */
export function toWorkspaceRelativePath(path: string): string | null {
  const relative = path
    .trim()
    .replaceAll('\\', '/')
    .replace(/^\/?workspace(?:\/|$)/, '')
    .replace(/^\/+/, '')
  return relative && !relative.split('/').includes('..') ? relative : null
}

export function workspaceFileName(path: string): string {
  const relative = toWorkspaceRelativePath(path) ?? path
  return relative.slice(relative.lastIndexOf('/') + 1) || relative
}

/** Sound and film stay on the server and are played from there. */
export function isStreamOnlyArtifact({ path, mimeType }: Pick<TurnArtifact, 'path' | 'mimeType'>) {
  return deliveryMediaKind(path, mimeType) !== null
}

export function emptyMirrorManifest(): ArtifactMirrorManifest {
  return { version: 1, artifacts: [] }
}

export function isMirrorManifest(value: unknown): value is ArtifactMirrorManifest {
  return isRecord(value) && value.version === 1 && Array.isArray(value.artifacts)
}

export function diffArtifactMirror(
  listed: TurnArtifact[],
  manifest: ArtifactMirrorManifest,
): MirrorDiff {
  const entries = new Map(manifest.artifacts.map((entry) => [entry.id, entry]))
  const paths = new Map(listed.map(({ id, path }) => [id, path]))
  const isMirrored = (artifact: TurnArtifact) => {
    const entry = entries.get(artifact.id)
    return !!entry && !entry.notMirrored && isSameRevision(entry, artifact)
  }
  return {
    downloads: listed.filter((artifact) => !isMirrored(artifact)),
    deletes: manifest.artifacts.filter(({ id, path }) => paths.get(id) !== path),
    unchanged: listed.filter(isMirrored),
  }
}

export function isSameRevision(
  entry: Omit<ArtifactMirrorEntry, 'notMirrored'>,
  artifact: TurnArtifact,
): boolean {
  return (
    entry.id === artifact.id &&
    entry.path === artifact.path &&
    entry.bytes === artifact.bytes &&
    entry.updatedAt === artifact.updatedAt
  )
}

export function toMirrorItem(artifact: TurnArtifact, state: ItemState = {}): ArtifactMirrorItem {
  const { id, path, mimeType, bytes, source, ref, createdAt, updatedAt } = artifact
  const fields = { id, path, mimeType, bytes, source, ref, createdAt, updatedAt }
  return { ...fields, downloadState: 'pending', ...state }
}

export function upsertMirrorItem(
  items: ArtifactMirrorItem[],
  item: ArtifactMirrorItem,
): ArtifactMirrorItem[] {
  return [...without(items, item), item].sort(byPath)
}

export function removeMirrorItem(items: ArtifactMirrorItem[], artifact: Named) {
  return without(items, artifact)
}

/** Where the artifact was before it moved. */
export function previousArtifactPath(items: ArtifactMirrorItem[], artifact: Named): string | null {
  const path = items.find(({ id }) => id === artifact.id)?.path
  return path && path !== artifact.path ? path : null
}

export function upsertManifestEntry(
  manifest: ArtifactMirrorManifest,
  artifact: Omit<ArtifactMirrorEntry, 'notMirrored'>,
  { notMirrored = false } = {},
): ArtifactMirrorManifest {
  const entry = toEntry(artifact, notMirrored)
  return { version: 1, artifacts: [...without(manifest.artifacts, entry), entry].sort(byPath) }
}

export function removeManifestEntry(
  manifest: ArtifactMirrorManifest,
  artifact: Named,
): ArtifactMirrorManifest {
  return { version: 1, artifacts: without(manifest.artifacts, artifact) }
}

export function mirrorManifestFromItems(items: ArtifactMirrorItem[]): ArtifactMirrorManifest {
  const artifacts = items.map((item) => toEntry(item, item.downloadState !== 'ready'))
  return { version: 1, artifacts }
}

function toEntry(
  { id, path, bytes, updatedAt, messageId }: Omit<ArtifactMirrorEntry, 'notMirrored'>,
  notMirrored: boolean,
): ArtifactMirrorEntry {
  return {
    id,
    path,
    bytes,
    updatedAt,
    ...(messageId && { messageId }),
    ...(notMirrored && { notMirrored }),
  }
}

/** An artifact has one place in a list, under its id and under its path. */
function without<Entry extends Named>(list: Entry[], { id, path }: Named): Entry[] {
  return list.filter((entry) => entry.id !== id && entry.path !== path)
}

/** The order of every list of artifacts: files must not change places when one of them arrives. */
export function byPath(a: Named, b: Named): number {
  return a.path.localeCompare(b.path)
}
