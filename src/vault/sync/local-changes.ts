import { EMPTY_CONTENT_SHA256 } from '../cycle/rules/content-rules'
import { planRenameDestinationState } from '../cycle/rules/file-rules'
import {
  isConflictPromoteToCanonical,
  isPathAffectedByVaultDelete,
} from '../cycle/rules/path-rules'
import type { SyncMetadataStore } from '../records/metadata-store'
import { DEFAULT_VAULT_ID } from '../wire/messages'

/** What the user did to files, recorded for the next cycle to carry to the server. */

export function recordRemoval(metadata: SyncMetadataStore, path: string, isFolder: boolean): void {
  const files = metadata.getAllFiles(DEFAULT_VAULT_ID)
  const affected = Object.keys(files).filter((known) =>
    isPathAffectedByVaultDelete(known, path, isFolder),
  )
  if (!isFolder && !affected.length) affected.push(path)
  for (const removed of affected) {
    // A file that was written anew after its deletion may be on its way to the server right now.
    if (!isFolder || !files[removed]?.deleted) markRemoved(metadata, removed)
  }
}

export function recordRename(metadata: SyncMetadataStore, oldPath: string, newPath: string): void {
  const promoteCanonical = isConflictPromoteToCanonical(oldPath, newPath)
  const source = metadata.getFileState(DEFAULT_VAULT_ID, oldPath)
  const destination = metadata.getFileState(DEFAULT_VAULT_ID, newPath)
  markRemoved(metadata, oldPath)
  if (source && !source.deleted) {
    const moved = planRenameDestinationState({ source, destination, promoteCanonical })
    metadata.updateFileState(DEFAULT_VAULT_ID, newPath, moved)
    metadata.markForReupload(DEFAULT_VAULT_ID, newPath)
  } else if (destination && promoteCanonical) {
    recordChoice(metadata, newPath, undefined)
  }
}

/** The user chose the text at this path over the server's. */
export function recordChoice(
  metadata: SyncMetadataStore,
  path: string,
  versionId: string | undefined,
): void {
  const known = metadata.getFileState(DEFAULT_VAULT_ID, path)
  metadata.updateFileState(DEFAULT_VAULT_ID, path, {
    ...(known ?? { hash: EMPTY_CONTENT_SHA256, size: 0, mtimeMs: 0 }),
    versionId: versionId ?? known?.versionId ?? '',
    replaceCanonical: true,
    blobVerified: false,
  })
  metadata.markForReupload(DEFAULT_VAULT_ID, path)
}

function markRemoved(metadata: SyncMetadataStore, path: string): void {
  const versionId = metadata.getFileState(DEFAULT_VAULT_ID, path)?.versionId
  metadata.markFileDeleted(DEFAULT_VAULT_ID, path, versionId, { pendingRemoteDelete: true })
}
