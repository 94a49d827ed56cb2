import { isDefaultCheckedMoveRef, isEligibleMoveRef } from '@/vault/files/move-references'
import { listOutgoingLinks } from '@/vault/files/note-links'
import {
  joinVaultPath,
  normalizeVaultPath,
  vaultBasename,
  vaultDirname,
} from '@/vault/files/vault-paths'
import { type MovedPath, movedFiles, rewriteLinksAfterMove } from './moved-links'
import { isNote, listFilePaths, type UpdatedNote } from './note-texts'
import { assertPathAllowed, PATH_TAKEN, type Vault } from './vault'

/** What becomes of the files that a moving note links to. */
interface ReferencePlan {
  movedReferences: MovedPath[]
  /** They lie below the destination, and stay there. */
  alreadyAtDestination: MovedPath[]
  keptReferences: string[]
}

interface VaultMovePlan {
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

interface VaultMoveResult extends ReferencePlan {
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

export function vaultMoveMembers(vault: Vault): VaultMoveMembers {
  const { files: vaultFS, sync } = vault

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

  /** Gives the folders above the old paths that were left empty, which are gone now. */
  async function removeEmptyDirs(oldPaths: readonly string[]): Promise<string[]> {
    const removed: string[] = []
    for (const path of oldPaths) removed.push(...(await vaultFS.removeEmptyParentDirs(path)))
    return removed
  }

  return vault.changing<VaultMoveMembers>({
    async vaultMovePreview(path, folder) {
      const place = locate(path, folder)
      const { sourcePath, newPath } = place
      const sameLocation = newPath === sourcePath
      const files = new Set(await listFilePaths(vaultFS))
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
      vault.assertClaimSettled()
      assertPathAllowed(newPath)
      if (newPath === sourcePath) throw new Error('The item is already in the target directory.')
      if (newPath.startsWith(`${sourcePath}/`)) throw new Error('A folder cannot go into itself.')
      if (await vaultFS.exists(newPath)) throw new Error(PATH_TAKEN)
      const { isDirectory } = await vaultFS.stat(sourcePath)

      await vaultFS.unsavedTexts.save()
      const files = new Set(await listFilePaths(vaultFS))
      const chosen = new Set(moveReferences.map(normalizeVaultPath))
      const plan = await planReferences(await readLinks(sourcePath, files), {
        notePath: sourcePath,
        targetDir,
        isChosen: (reference) => chosen.has(reference),
        isTaken: (path) => vaultFS.exists(path),
      })
      const renames = [{ oldPath: sourcePath, newPath }, ...plan.movedReferences]
      for (const rename of renames) await vaultFS.rename(rename.oldPath, rename.newPath)
      const finished = { files, renames }
      for (const [from, to] of movedFiles(finished)) sync.noteLocalPathRenamed(from, to)
      const updatedFiles = await rewriteLinksAfterMove(vaultFS, finished)
      const removedEmptyDirs = isDirectory
        ? [sourcePath]
        : await removeEmptyDirs(renames.map((rename) => rename.oldPath))
      sync.triggerSync()
      return { sourcePath, newPath, ...plan, updatedFiles, removedEmptyDirs }
    },
  })
}

/** The chosen references that lie with the note keep their place beside it. */
async function planReferences(
  references: readonly string[],
  move: {
    notePath: string
    targetDir: string
    isChosen(reference: string): boolean
    isTaken(path: string): Promise<boolean>
  },
): Promise<ReferencePlan> {
  const { targetDir, isChosen, isTaken } = move
  const noteDir = vaultDirname(move.notePath)
  const plan: ReferencePlan = { movedReferences: [], alreadyAtDestination: [], keptReferences: [] }
  for (const oldPath of references) {
    const besideNote = noteDir ? oldPath.slice(noteDir.length + 1) : oldPath
    const newPath = joinVaultPath(targetDir, besideNote)
    if (!isChosen(oldPath) || !isEligibleMoveRef(noteDir, oldPath)) {
      plan.keptReferences.push(oldPath)
    } else if (targetDir && oldPath.startsWith(`${targetDir}/`)) {
      plan.alreadyAtDestination.push({ oldPath, newPath: oldPath })
    } else if (await isTaken(newPath)) {
      // Another file has its name there: notes would show that one in its place.
      plan.keptReferences.push(oldPath)
    } else {
      plan.movedReferences.push({ oldPath, newPath })
    }
  }
  return plan
}
