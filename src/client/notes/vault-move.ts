import { isDefaultCheckedMoveRef, isEligibleMoveRef } from '@/vault/files/move-references'
import { listOutgoingLinks } from '@/vault/files/note-links'
import {
  joinVaultPath,
  normalizeVaultPath,
  vaultBasename,
  vaultDirname,
} from '@/vault/files/vault-paths'
import type { MobileClient } from '../mobile-client'
import { type MovedPath, planReferences, type ReferencePlan } from './move-plan'
import { linksAfterMove } from './moved-links'
import { isNote, rewriteLinks, type UpdatedNote } from './note-texts'
import { assertClaimSettled, assertPathAllowed, PATH_TAKEN } from './vault-gate'

export interface VaultMovePlan {
  sourcePath: string
  targetDir: string
  newPath: string
  /** Linked files that can move along with the note. */
  eligibleReferences: string[]
  defaultCheckedReferences: string[]
  nonEligibleReferences: string[]
  destinationExists: boolean
  sameLocation: boolean
}

export interface VaultMoveResult extends ReferencePlan {
  sourcePath: string
  newPath: string
  updatedFiles: UpdatedNote[]
  removedEmptyDirs: string[]
}

export interface VaultMoveMembers {
  vaultMovePreview(path: string, targetDir: string): Promise<VaultMovePlan>
  vaultMove(input: {
    sourcePath: string
    targetDir: string
    moveReferences: string[]
  }): Promise<VaultMoveResult>
}

export function vaultMoveMembers(
  client: Pick<MobileClient, 'syncManager' | 'vaultClaim'>,
): VaultMoveMembers {
  const { syncManager } = client
  const { vaultFS } = syncManager

  function locate(path: string, folder: string) {
    const sourcePath = normalizeVaultPath(path)
    const targetDir = normalizeVaultPath(folder)
    return { sourcePath, targetDir, newPath: joinVaultPath(targetDir, vaultBasename(sourcePath)) }
  }

  async function readLinks(path: string, files: ReadonlySet<string>): Promise<string[]> {
    if (!files.has(path) || !isNote(path)) return []
    const text = await vaultFS.readFileText(path).catch(() => '')
    return listOutgoingLinks(path, text, (target) => files.has(target))
  }

  async function listVault() {
    const entries = await vaultFS.listFiles()
    return {
      files: new Set(entries.filter((entry) => !entry.isDirectory).map(({ path }) => path)),
      taken: new Set(entries.map(({ path }) => path)),
    }
  }

  /** Gives the folders above the old paths that were left empty, which are gone now. */
  async function removeEmptyDirs(oldPaths: readonly string[]): Promise<string[]> {
    const removed: string[] = []
    for (const path of oldPaths) removed.push(...(await vaultFS.removeEmptyParentDirs(path)))
    return removed
  }

  return {
    async vaultMovePreview(path, folder) {
      const place = locate(path, folder)
      const { sourcePath, newPath } = place
      const sameLocation = newPath === sourcePath
      const { files } = await listVault()
      const links = await readLinks(sourcePath, files)
      const noteDir = vaultDirname(sourcePath)
      const isEligible = (link: string) => isEligibleMoveRef(noteDir, link)
      return {
        ...place,
        eligibleReferences: links.filter(isEligible),
        defaultCheckedReferences: links.filter((link) => isDefaultCheckedMoveRef(noteDir, link)),
        nonEligibleReferences: links.filter((link) => !isEligible(link)),
        destinationExists: !sameLocation && (await vaultFS.exists(newPath)),
        sameLocation,
      }
    },

    async vaultMove({ moveReferences, ...input }) {
      const { sourcePath, targetDir, newPath } = locate(input.sourcePath, input.targetDir)
      assertClaimSettled(client.vaultClaim)
      assertPathAllowed(newPath)
      if (newPath === sourcePath) throw new Error('The item is already in the target directory.')
      if (newPath.startsWith(`${sourcePath}/`)) throw new Error('A folder cannot go into itself.')
      if (await vaultFS.exists(newPath)) throw new Error(PATH_TAKEN)
      const { isDirectory } = await vaultFS.stat(sourcePath)

      await vaultFS.unsavedTexts.save()
      const { files, taken } = await listVault()
      const chosen = new Set(moveReferences.map(normalizeVaultPath))
      const plan = planReferences(await readLinks(sourcePath, files), {
        notePath: sourcePath,
        targetDir,
        isChosen: (reference) => chosen.has(reference),
        isTaken: (path) => taken.has(path),
      })
      const renames = [{ oldPath: sourcePath, newPath }, ...plan.movedReferences]
      for (const rename of renames) await vaultFS.rename(rename.oldPath, rename.newPath)

      const moved = movedFiles(files, renames)
      const replaced = new Map(
        plan.alreadyAtDestination.map((file) => [file.oldPath, file.newPath]),
      )
      const notes = [...files].filter(isNote).map((path) => moved.get(path) ?? path)
      const rewrite = linksAfterMove({ sourcePath, files, moved, replaced })
      const updatedFiles = await rewriteLinks(vaultFS, notes, rewrite)
      const removedEmptyDirs = isDirectory
        ? [sourcePath]
        : await removeEmptyDirs(renames.map((rename) => rename.oldPath))
      syncManager.triggerSync()
      return { sourcePath, newPath, ...plan, updatedFiles, removedEmptyDirs }
    },
  }
}

/** A folder takes along all that is in it. */
function movedFiles(files: Iterable<string>, renames: readonly MovedPath[]): Map<string, string> {
  const moved = new Map<string, string>()
  for (const path of files) {
    const rename = renames.find(({ oldPath }) => path === oldPath || path.startsWith(`${oldPath}/`))
    if (rename) moved.set(path, rename.newPath + path.slice(rename.oldPath.length))
  }
  return moved
}
