import {
  type LinkRewriteResult,
  listOutgoingLinks,
  rewriteMovedNoteLinks,
} from '@/vault/files/note-links'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import { vaultDirname } from '@/vault/files/vault-paths'
import { isNote, rewriteLinks, type UpdatedNote } from './note-texts'

export interface MovedPath {
  oldPath: string
  newPath: string
}

interface FinishedMove {
  /** All that the vault held before. */
  files: ReadonlySet<string>
  /** Files and folders that have new paths now; the first is what the user moved. */
  renames: readonly MovedPath[]
}

/** Keeps the links right in all notes of the vault, those that moved and those that stayed. */
export function rewriteLinksAfterMove(
  vaultFS: VaultFileSystem,
  move: FinishedMove,
): Promise<UpdatedNote[]> {
  const moved = movedFiles(move)
  const notes = [...move.files].filter(isNote).map((path) => moved.get(path) ?? path)
  return rewriteLinks(vaultFS, notes, linkRewriter(move, moved))
}

/** From old paths to new ones: a folder takes along all that is in it. */
export function movedFiles({ files, renames }: FinishedMove): Map<string, string> {
  const moved = new Map<string, string>()
  for (const path of files) {
    const rename = renames.find(({ oldPath }) => path === oldPath || path.startsWith(`${oldPath}/`))
    if (rename) moved.set(path, rename.newPath + path.slice(rename.oldPath.length))
  }
  return moved
}

function linkRewriter(
  { files, renames }: FinishedMove,
  moved: ReadonlyMap<string, string>,
): (text: string, path: string) => LinkRewriteResult {
  const oldPaths = new Map([...moved].map(([oldPath, newPath]) => [newPath, oldPath]))
  const existed = (path: string) => files.has(path)
  const exists = (path: string) => oldPaths.has(path) || (files.has(path) && !moved.has(path))

  function linksToRewrite(text: string, oldPath: string, newPath: string): string[] {
    const links = listOutgoingLinks(oldPath, text, existed)
    if (oldPath === renames[0]?.oldPath) return links
    // Notes that came along keep what still leads to its file, such as paths from the root.
    const reached = new Set(listOutgoingLinks(newPath, text, exists))
    return links.filter((link) => moved.has(link) || !reached.has(link))
  }

  return (text, path) => {
    const oldPath = oldPaths.get(path)
    const folder = vaultDirname(path)
    if (!oldPath) return rewriteMovedNoteLinks(text, folder, folder, moved, existed)
    const links = linksToRewrite(text, oldPath, path)
    const targets = new Map(links.map((link) => [link, moved.get(link) ?? link]))
    return rewriteMovedNoteLinks(text, vaultDirname(oldPath), folder, targets, existed)
  }
}
