import {
  type LinkRewriteResult,
  listOutgoingLinks,
  rewriteMovedNoteLinks,
} from '@/vault/files/note-links'
import { vaultDirname } from '@/vault/files/vault-paths'

export interface FinishedMove {
  /** The note that the user moved, or the folder. */
  sourcePath: string
  /** All that the vault held before. */
  files: ReadonlySet<string>
  /** From old paths to new ones, file by file. */
  moved: ReadonlyMap<string, string>
  /** Links to these files go to another one, which the destination already had. */
  replaced: ReadonlyMap<string, string>
}

/** Gives what keeps the links of any one note right after a move, whether it moved or stayed. */
export function linksAfterMove({ sourcePath, files, moved, replaced }: FinishedMove) {
  const newTargets = new Map([...moved, ...replaced])
  const newTargetOf = (link: string) => newTargets.get(link) ?? link
  const oldPaths = new Map([...moved].map(([oldPath, newPath]) => [newPath, oldPath]))
  const existed = (path: string) => files.has(path)
  const exists = (path: string) => oldPaths.has(path) || (files.has(path) && !moved.has(path))

  /** A note that came along keeps the links that still lead to their files from its new place. */
  function linksToRewrite(text: string, oldPath: string, newPath: string): string[] {
    const links = listOutgoingLinks(oldPath, text, existed)
    if (oldPath === sourcePath) return links
    const reached = listOutgoingLinks(newPath, text, exists)
    return links.filter((link) => !reached.includes(newTargetOf(link)))
  }

  return (text: string, path: string): LinkRewriteResult => {
    const oldPath = oldPaths.get(path)
    const folder = vaultDirname(path)
    if (!oldPath) return rewriteMovedNoteLinks(text, folder, folder, newTargets, existed)
    const links = linksToRewrite(text, oldPath, path)
    const targets = new Map(links.map((link) => [link, newTargetOf(link)]))
    return rewriteMovedNoteLinks(text, vaultDirname(oldPath), folder, targets, existed)
  }
}
