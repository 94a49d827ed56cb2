import type { LinkRewriteResult } from '@/vault/files/note-links'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import { fewAtOnce } from './few-at-once'

export interface UpdatedNote {
  path: string
  /** How many of its links were rewritten. */
  updatedCount: number
}

export const isNote = (path: string) => path.endsWith('.md')

/** The paths of all files of the vault, without its folders. */
export async function listFilePaths(vaultFS: VaultFileSystem): Promise<string[]> {
  const entries = await vaultFS.listFiles()
  return entries.filter((entry) => !entry.isDirectory).map((file) => file.path)
}

export async function listNotes(vaultFS: VaultFileSystem): Promise<string[]> {
  return (await listFilePaths(vaultFS)).filter(isNote)
}

/** Gives the notes that changed. One that cannot be read or written keeps its old links. */
export async function rewriteLinks(
  vaultFS: VaultFileSystem,
  notes: Iterable<string>,
  rewrite: (text: string, path: string) => LinkRewriteResult,
): Promise<UpdatedNote[]> {
  async function rewriteNote(path: string): Promise<UpdatedNote> {
    const text = await vaultFS.readFileText(path)
    const { content, count } = rewrite(text, path)
    const isWhole = !text.includes(UNREADABLE_CHARACTER)
    if (!count || !isWhole) return { path, updatedCount: 0 }
    await vaultFS.writeFileText(path, content)
    return { path, updatedCount: count }
  }

  const updated: UpdatedNote[] = []
  for await (const note of fewAtOnce(notes, rewriteNote)) {
    if (note.updatedCount) updated.push(note)
  }
  return updated
}

/** Stands where a note is not in UTF-8; written back, its words would be lost. */
const UNREADABLE_CHARACTER = '\ufffd'
