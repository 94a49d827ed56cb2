import { shouldAutoUploadPath } from '@/vault/cycle/rules/path-rules'
import type { LinkRewriteResult } from '@/vault/files/note-links'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'

interface NoteText {
  path: string
  text: string
}

export interface UpdatedNote {
  path: string
  /** How many of its links were rewritten. */
  updatedCount: number
}

/** Many enough to be read fast, few enough for the memory of a phone. */
const TEXTS_AT_ONCE = 200

export const isNote = (path: string) => path.endsWith('.md')

/** The paths of all files of the vault, without its folders. */
export async function listFilePaths(vaultFS: VaultFileSystem): Promise<string[]> {
  const entries = await vaultFS.listFiles()
  return entries.filter((entry) => !entry.isDirectory).map((file) => file.path)
}

export async function listNotes(vaultFS: VaultFileSystem): Promise<string[]> {
  return (await listFilePaths(vaultFS)).filter(isNote)
}

/** Some texts after others, in the order of the paths. A file that cannot be read is passed over. */
export async function* readTexts(
  vaultFS: VaultFileSystem,
  paths: string[],
): AsyncGenerator<NoteText[]> {
  for (let start = 0; start < paths.length; start += TEXTS_AT_ONCE) {
    const some = paths.slice(start, start + TEXTS_AT_ONCE)
    const texts = await vaultFS.readFileTexts(some)
    yield some.flatMap((path, index) => {
      const text = texts[index] ?? null
      return text === null ? [] : { path, text }
    })
  }
}

/**
 * Gives the notes that changed. One that cannot be read or written keeps its old links, and so do
 * conflict copies: changes to them never reach the other devices.
 */
export async function rewriteLinks(
  vaultFS: VaultFileSystem,
  notes: readonly string[],
  rewrite: (text: string, path: string) => LinkRewriteResult,
): Promise<UpdatedNote[]> {
  async function rewriteNote({ path, text }: NoteText): Promise<UpdatedNote[]> {
    if (!rewrite(text, path).count) return []
    // Held like a note in an editor, it is not replaced by the sync until it is written.
    const release = vaultFS.unsavedTexts.hold(path, { save: async () => {}, drop() {} })
    try {
      // Something else may have been written since it was read with the others.
      const current = await vaultFS.readFileText(path)
      const { content, count } = rewrite(current, path)
      if (!count || !(await isUtf8(vaultFS, { path, text: current }))) return []
      await vaultFS.writeFileText(path, content)
      return [{ path, updatedCount: count }]
    } finally {
      release()
    }
  }

  const updated: UpdatedNote[] = []
  for await (const texts of readTexts(vaultFS, notes.filter(shouldAutoUploadPath))) {
    const rewritten = texts.map((note) => rewriteNote(note).catch(() => []))
    updated.push(...(await Promise.all(rewritten)).flat())
  }
  return updated
}

/** Stands where a note is not in UTF-8; written back, its words would be lost. */
const UNREADABLE_CHARACTER = '\ufffd'

/** A few notes hold that character themselves. */
export async function isUtf8(vaultFS: VaultFileSystem, note: NoteText): Promise<boolean> {
  if (!note.text.includes(UNREADABLE_CHARACTER)) return true
  const bytes = await vaultFS.readFile(note.path)
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    return true
  } catch {
    return false
  }
}
