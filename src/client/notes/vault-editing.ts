import { SYNC_CONFLICT_MARKER } from '@/vault/cycle/rules/path-rules'
import type { UnsavedText } from '@/vault/files/unsaved-texts'
import { rewriteLinks } from './note-texts'
import type { Vault } from './vault'
import { noteWriter } from './vault-writing'

/** What an open editor needs, so that no word is lost between it and the files. */
export interface VaultEditingMembers {
  /** Tells the vault of one account from that of another. */
  getVaultRoot(): string
  /**
   * Until the result is called, the sync leaves the note alone, and whoever moves or deletes it asks
   * the editor first.
   */
  holdUnsavedText(path: string, text: UnsavedText): () => void
  /** Keeps what somebody else has written into a note that the user goes on with, and tells of it. */
  vaultKeepConflictCopy(path: string, content: string): Promise<void>
  /** A note that can't be read or written keeps its text. */
  vaultRewriteNotes(
    paths: readonly string[],
    change: (text: string, path: string) => string,
  ): Promise<void>
}

export function vaultEditingMembers(vault: Vault): VaultEditingMembers {
  const { files: vaultFS, sync } = vault
  const { write } = noteWriter(vault)
  return {
    getVaultRoot: () => vaultFS.getRootDir(),
    holdUnsavedText: (path, text) => vaultFS.unsavedTexts.hold(path, text),

    ...vault.changing<Pick<VaultEditingMembers, 'vaultKeepConflictCopy' | 'vaultRewriteNotes'>>({
      async vaultKeepConflictCopy(path, content) {
        const copy = conflictCopyOf(path)
        await write(copy, content)
        sync.noteConflict(path, copy)
      },

      async vaultRewriteNotes(paths, change) {
        await rewriteLinks(vaultFS, paths, (text, path) => {
          const content = change(text, path)
          return { content, count: content === text ? 0 : 1 }
        })
        sync.triggerSync()
      },
    }),
  }
}

function conflictCopyOf(path: string): string {
  const time = new Date().toISOString().replace(/\D/g, '').slice(0, 14)
  const dot = path.lastIndexOf('.')
  const end = dot > path.lastIndexOf('/') + 1 ? dot : path.length
  return `${path.slice(0, end)}${SYNC_CONFLICT_MARKER}${time}${path.slice(end)}`
}
