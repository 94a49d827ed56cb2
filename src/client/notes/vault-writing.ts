import { fromBase64 } from '@/platform/files/base64'
import {
  joinVaultPath,
  nextCopyName,
  normalizeVaultPath,
  vaultDirname,
} from '@/vault/files/vault-paths'
import { assertPathAllowed, type Vault } from './vault'

interface Created {
  path: string
  created: true
}

export interface VaultWritingMembers {
  vaultWrite(path: string, content: string): Promise<Created & { wikilinks: [] }>
  vaultWriteBytes(path: string, base64: string): Promise<Created>
  vaultWriteImage(path: string, base64: string): Promise<Created>
  vaultMkdir(path: string): Promise<Created>
  /** Makes an empty note or folder with the first free name. */
  vaultCreateUntitled(folder: string, kind: 'file' | 'folder'): Promise<{ path: string }>
  /** `isDirectory` counts where the path itself cannot be looked at. */
  vaultDelete(path: string, isDirectory?: boolean): Promise<{ path: string; deleted: true }>
  /** Gives the path of the copy, which lies beside its source. */
  vaultDuplicate(path: string): Promise<string>
}

/** The single steps that changes consist of. */
export function noteWriter(vault: Vault) {
  const { files: vaultFS, sync } = vault

  async function write(path: string, content: string | Uint8Array<ArrayBuffer>): Promise<void> {
    vault.assertClaimSettled()
    assertPathAllowed(path)
    if (typeof content === 'string') await vaultFS.writeFileText(path, content)
    else await vaultFS.writeFile(path, content)
    sync.triggerSync()
  }

  async function makeFolder(path: string): Promise<void> {
    vault.assertClaimSettled()
    assertPathAllowed(path)
    await vaultFS.mkdir(path)
  }

  async function remove(path: string, isDirectory = false): Promise<void> {
    vault.assertClaimSettled()
    const entry = await vaultFS.stat(path).catch(() => ({ isDirectory }))
    // Saved first: a deletion that fails must not cost what was typed last.
    await vaultFS.unsavedTexts.save(path).catch(() => undefined)
    await vaultFS.deleteFile(path)
    vaultFS.unsavedTexts.drop(path)
    sync.noteLocalPathRemoved(path, entry.isDirectory)
    // An emptied vault that nobody is known to have emptied would be filled again.
    await sync.metadata.whenSaved()
    sync.syncNowAfterLocalDelete()
  }

  return { write, makeFolder, remove }
}

/** For agents, who write while the user may have the same note open. */
export interface AgentNotes {
  /** With what is still in an open editor; undefined when there is no such note. */
  read(path: string): Promise<string | undefined>
  /** Replaces the text that was there when it was last looked at, and no other. */
  write(path: string, text: string, replaced: string | undefined): Promise<void>
  /** Fails unless the note is gone afterwards. */
  remove(path: string): Promise<void>
}

export const NOTE_HAS_CHANGED = 'The note has changed since. Read it again, then write.'
export const NOTE_IS_UNREADABLE =
  'This file is not in UTF-8, and would lose the words that you could not read. Choose another name.'
/** Without the hint, whoever writes calls into its text may read a file of that name in its workspace. */
export const NOTE_IS_UNKNOWN =
  'There is a note of this name. Read it with isVault: true before you replace it, or choose another name.'

export function agentNotes(vault: Vault): AgentNotes {
  const { write, remove } = noteWriter(vault)

  async function read(path: string): Promise<string | undefined> {
    // Else the open editor would soon write its older text over the agent's.
    await vault.files.unsavedTexts.save(path)
    if (await vault.files.exists(path)) return vault.files.readFileText(path)
  }

  return vault.changing<AgentNotes>({
    read,
    async write(path, text, replaced) {
      if ((await read(path)) !== replaced) throw new Error(NOTE_HAS_CHANGED)
      await write(path, text)
    },
    remove: (path) => remove(path),
  })
}

export function vaultWritingMembers(vault: Vault): VaultWritingMembers {
  const { files: vaultFS, sync } = vault
  const { write, makeFolder, remove } = noteWriter(vault)

  async function writeBytes(path: string, base64: string): Promise<Created> {
    await write(path, fromBase64(base64))
    return { path, created: true }
  }

  return vault.changing<VaultWritingMembers>({
    async vaultWrite(path, content) {
      await write(path, content)
      return { path, created: true, wikilinks: [] }
    },

    vaultWriteBytes: writeBytes,
    vaultWriteImage: writeBytes,

    async vaultMkdir(path) {
      await makeFolder(path)
      return { path, created: true }
    },

    async vaultCreateUntitled(folder, kind) {
      const siblings = await vaultFS.listFiles(folder, false)
      const taken = new Set(siblings.map(({ path }) => path.toLowerCase()))
      const ending = kind === 'file' ? '.md' : ''
      let path = joinVaultPath(folder, `Untitled${ending}`)
      for (let n = 1; taken.has(path.toLowerCase()); n++) {
        path = joinVaultPath(folder, `Untitled ${n}${ending}`)
      }
      await (kind === 'file' ? write(path, '') : makeFolder(path))
      return { path }
    },

    async vaultDelete(path, isDirectory) {
      await remove(path, isDirectory)
      return { path, deleted: true }
    },

    async vaultDuplicate(path) {
      vault.assertClaimSettled()
      const source = normalizeVaultPath(path)
      const siblings = await vaultFS.listFiles(vaultDirname(source), false)
      const copy = nextCopyName(
        siblings.map((entry) => entry.path),
        source,
      )
      await vaultFS.unsavedTexts.save(source)
      await vaultFS.copy(source, copy)
      sync.triggerSync()
      return copy
    },
  })
}
