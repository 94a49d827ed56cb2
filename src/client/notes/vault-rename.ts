import { canonicalPathFromConflictPath, isSyncConflictPath } from '@/vault/cycle/rules/path-rules'
import { LinkedFiles } from '@/vault/files/linked-files'
import {
  rewriteMarkdownLinksToRenamedNote,
  rewriteWikilinksToRenamedNote,
  toWikilinkTarget,
} from '@/vault/files/note-links'
import {
  asPhonesSee,
  normalizeVaultPath,
  relativeVaultPath,
  vaultBasename,
  vaultDirname,
} from '@/vault/files/vault-paths'
import { DEFAULT_VAULT_ID } from '@/vault/wire/messages'
import { movedFiles, rewriteLinksAfterMove } from './moved-links'
import { isNote, listFilePaths, rewriteLinks, type UpdatedNote } from './note-texts'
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
    const files = await listFilePaths(vaultFS)
    const filesBefore = new LinkedFiles(files.map((path) => (path === newPath ? oldPath : path)))
    const filesNow = new LinkedFiles(files)
    const oldPathLower = asPhonesSee(oldPath)
    const names = {
      oldBaseLower: withoutEnding(vaultBasename(oldPathLower)),
      oldPathLower,
      oldPathNoExtLower: withoutEnding(oldPathLower),
      newPath,
    }
    const newName = withoutEnding(vaultBasename(newPath))

    return rewriteLinks(vaultFS, files.filter(isNote), (text, path) => {
      const referrerDir = vaultDirname(path)
      const pathBefore = path === newPath ? oldPath : path
      const renamed = {
        ...names,
        referrerDir,
        // Where the name alone would lead to another note, the link has to say the path.
        newBase: leadsTo(newPath, filesNow, path, toWikilinkTarget(newName))
          ? newName
          : withoutEnding(relativeVaultPath(referrerDir, newPath)),
        isMeant: (target: string) => leadsTo(oldPath, filesBefore, pathBefore, target),
      }
      const wikilinks = rewriteWikilinksToRenamedNote(text, renamed)
      const markdown = rewriteMarkdownLinksToRenamedNote(wikilinks.content, renamed)
      return { content: markdown.content, count: wikilinks.count + markdown.count }
    })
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

/** Where several notes have the name, nobody knows which is meant. */
function leadsTo(path: string, files: LinkedFiles, notePath: string, target: string): boolean {
  const [found, ...others] = files.linked(target, { notePath, listedFolder: '' })
  return found === path && others.length === 0
}

const withoutEnding = (notePath: string) => notePath.slice(0, -'.md'.length)
