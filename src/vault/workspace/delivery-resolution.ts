import type { TurnArtifact } from '@/foundation/records/chat-records'
import { type DeliveryTarget, parseDeliveryTarget } from './delivery-links'
import {
  deliveryBaseName,
  isReservedWorkspacePath,
  WORKSPACE_RESERVED_DIR,
} from './workspace-paths'

/** The file that stands for a folder delivered as one piece. */
export const PACK_INDEX_FILE = '_index.md'
const SNAPSHOT_DIR = `${WORKSPACE_RESERVED_DIR}/snapshots/`

/** An earlier or current revision of a file that the server keeps beside the files. */
export interface DeliverySnapshot {
  ref: string
  path: string
}

/** The files of a chat as its links look them up. */
export interface DeliveryArtifactIndex {
  files: TurnArtifact[]
  byPath: Map<string, TurnArtifact>
  byRef: Map<string, TurnArtifact>
  byId: Map<string, TurnArtifact>
  snapshotsByRef: Map<string, DeliverySnapshot>
}

type DeliveryResolution =
  | { status: 'none' }
  | {
      status: 'ref'
      ref: string
      /** Empty when nothing is known but the ref. */
      name: string
      /** What the link names. */
      artifact?: TurnArtifact | DeliverySnapshot
      /** The current file behind it. */
      workspaceFile?: TurnArtifact
    }
  | { status: 'folder'; path: string; name: string; files: TurnArtifact[] }
  /** Not listed: still being written, or gone. */
  | { status: 'pending' | 'missing'; name: string }

export function buildDeliveryArtifactIndex(
  files: TurnArtifact[] = [],
  snapshots: DeliverySnapshot[] = [],
): DeliveryArtifactIndex {
  return {
    files,
    byPath: new Map(files.map((file) => [file.path, file])),
    byRef: new Map(files.map((file) => [file.ref, file])),
    byId: new Map(files.map((file) => [file.id, file])),
    snapshotsByRef: new Map(snapshots.map((snapshot) => [snapshot.ref, snapshot])),
  }
}

/** The files below a folder, in the order in which people read them. */
function filesUnderFolder(files: TurnArtifact[], folder: string): TurnArtifact[] {
  return files
    .filter(({ path }) => path.startsWith(`${folder}/`) && !isReservedWorkspacePath(path))
    .sort((a, b) => a.path.localeCompare(b.path))
}

/** Which file a snapshot belongs to, and the time of that revision. */
function parseDeliverySnapshotPath(path: string): { sourceId: string; revisionMs: number } | null {
  if (!path.startsWith(SNAPSHOT_DIR)) return null
  const [sourceId, revision] = path.slice(SNAPSHOT_DIR.length).split('/')
  const revisionMs = Number(revision)
  return sourceId && Number.isFinite(revisionMs) ? { sourceId, revisionMs } : null
}

export function resolveDeliveryUrl(
  href: string | null | undefined,
  index: DeliveryArtifactIndex,
  { pending = false } = {},
): DeliveryResolution {
  const target = parseDeliveryTarget(href)
  if (!target) return { status: 'none' }
  return target.kind === 'path'
    ? resolvePath(target.path, index, pending)
    : resolveRef(target, index)
}

function resolvePath(
  path: string,
  index: DeliveryArtifactIndex,
  pending: boolean,
): DeliveryResolution {
  const name = deliveryBaseName(path)
  const file = index.byPath.get(path) ?? index.byPath.get(`${path}/${PACK_INDEX_FILE}`)
  if (file) return { status: 'ref', ref: file.ref, name, artifact: file, workspaceFile: file }
  const files = filesUnderFolder(index.files, path)
  if (files.length) return { status: 'folder', path, name, files }
  return { status: pending ? 'pending' : 'missing', name }
}

function resolveRef(
  { ref, artifactId }: Extract<DeliveryTarget, { kind: 'ref' }>,
  index: DeliveryArtifactIndex,
): DeliveryResolution {
  const file = index.byRef.get(ref) ?? index.byId.get(artifactId)
  if (file) {
    const name = deliveryBaseName(file.path)
    return { status: 'ref', ref, name, artifact: file, workspaceFile: file }
  }
  const snapshot = index.snapshotsByRef.get(ref)
  if (!snapshot) return { status: 'ref', ref, name: '' }
  const name = deliveryBaseName(snapshot.path)
  return { status: 'ref', ref, name, artifact: snapshot, ...currentFileOf(snapshot, index) }
}

/** Only while the snapshot shows the file as it is now. */
function currentFileOf(
  snapshot: DeliverySnapshot,
  index: DeliveryArtifactIndex,
): { workspaceFile?: TurnArtifact } {
  const revision = parseDeliverySnapshotPath(snapshot.path)
  const file = revision && index.byId.get(revision.sourceId)
  const isCurrent = file && Date.parse(file.updatedAt) === revision.revisionMs
  return isCurrent ? { workspaceFile: file } : {}
}
