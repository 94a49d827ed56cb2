import { canonicalPathFromConflictPath, isSyncConflictPath } from '@/vault/cycle/rules/path-rules'
import { rewriteWikilinksToRenamedNote } from '@/vault/files/note-links'
import { normalizeVaultPath, vaultBasename, vaultDirname } from '@/vault/files/vault-paths'
import { DEFAULT_VAULT_ID } from '@/vault/wire/messages'
import { movedFiles, rewriteLinksAfterMove } from './moved-links'
import { isNote, listFilePaths, listNotes, rewriteLinks, type UpdatedNote } from './note-texts'
import { assertPathAllowed, PATH_TAKEN, type Vault } from './vault'

export interface VaultRenameMembers {
  /** The links to a renamed note are rewritten in all others. */
  vaultRename(
    oldPath: string,
    newPath: string,
  ): Promise<{ oldPath: string; newPath: string; updatedLinks?: number }>
  /** The copy that a conflict left takes the place of its note, here and on the server. */
  vaultPromoteConflictCopy(conflictPath: string): Promise<{ path: string }>
}

export function vaultRenameMembers(vault: Vault): VaultRenameMembers {
  const { files: vaultFS, sync } = vault
  const { metadata } = sync

  async function isTaken(path: string, oldPath: string): Promise<boolean> {
    if (path.toLowerCase() !== oldPath.toLowerCase()) return vaultFS.exists(path)
    // Some systems find a file by its name in any letter case: here that would be itself.
    const siblings = await vaultFS.listFiles(vaultDirname(path), false)
    return siblings.some((entry) => entry.path === path)
  }

  async function rewriteLinksToNote(oldPath: string, newPath: string): Promise<UpdatedNote[]> {
    if (!isNote(oldPath) || !isNote(newPath)) return []
    const oldPathLower = oldPath.toLowerCase()
    const names = {
      oldBaseLower: withoutEnding(vaultBasename(oldPathLower)),
      oldPathLower,
      oldPathNoExtLower: withoutEnding(oldPathLower),
      newBase: withoutEnding(vaultBasename(newPath)),
      newPath,
    }
    return rewriteLinks(vaultFS, await listNotes(vaultFS), (text, path) =>
      rewriteWikilinksToRenamedNote(text, { ...names, referrerDir: vaultDirname(path) }),
    )
  }

  return vault.changing<VaultRenameMembers>({
    async vaultRename(oldPath, newPath) {
      const [from, to] = [normalizeVaultPath(oldPath), normalizeVaultPath(newPath)]
      const renamed = { oldPath: from, newPath: to }
      vault.assertClaimSettled()
      assertPathAllowed(to)
      if (from === to) return renamed
      if (await isTaken(to, from)) throw new Error(PATH_TAKEN)

      const { isDirectory } = await vaultFS.stat(from)
      await vaultFS.unsavedTexts.save()
      const files = new Set(isDirectory ? await listFilePaths(vaultFS) : [from])
      await vaultFS.rename(from, to)
      const finished = { files, renames: [renamed] }
      for (const [old, current] of movedFiles(finished)) sync.noteLocalPathRenamed(old, current)
      const updated = isDirectory
        ? await rewriteLinksAfterMove(vaultFS, finished)
        : await rewriteLinksToNote(from, to)
      sync.syncNowAfterLocalDelete()
      const updatedLinks = updated.reduce((sum, note) => sum + note.updatedCount, 0)
      return updatedLinks ? { ...renamed, updatedLinks } : renamed
    },

    async vaultPromoteConflictCopy(conflictPath) {
      const copy = normalizeVaultPath(conflictPath)
      if (!isSyncConflictPath(copy)) throw new Error('Not a sync conflict copy.')
      const path = canonicalPathFromConflictPath(copy)
      if (!path) throw new Error('Could not derive canonical path from conflict copy.')
      vault.assertClaimSettled()
      // The server's version that the user has seen and turns down.
      const versionId = metadata.getFileState(DEFAULT_VAULT_ID, path)?.versionId
      const replaced = await vaultFS.stat(path).catch(() => null)
      if (replaced?.isDirectory) {
        throw new Error('Canonical path is a directory; cannot promote conflict copy over it.')
      }

      await vaultFS.unsavedTexts.save(copy)
      // Replaces the note in one step: at no moment is there neither of the two.
      await vaultFS.rename(copy, path)
      vaultFS.unsavedTexts.drop(path)
      metadata.removeFileState(DEFAULT_VAULT_ID, path)
      sync.noteLocalPathRenamed(copy, path)
      sync.markReplaceCanonical(path, versionId)
      sync.syncNowAfterLocalDelete()
      return { path }
    },
  })
}

const withoutEnding = (notePath: string) => notePath.slice(0, -'.md'.length)
