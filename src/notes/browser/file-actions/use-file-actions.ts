import { useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import { alertUser, ask } from '@/foundation/ask'
import { storageFailureText } from '@/foundation/async/storage-failure'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { NoteMode } from '@/notes/note/writing/note-session'
import { isBuiltinVaultRootPath } from '@/vault/files/builtin-vault-folders'
import { vaultFileKind } from '@/vault/files/vault-file-kind'
import {
  isSameOnPhones,
  joinVaultPath,
  renamedEntryName,
  vaultBasename,
  vaultDirname,
  visibleVaultName,
} from '@/vault/files/vault-paths'
import type { VaultListEntry } from '../folder-entries'
import type { FileAction } from './FileActionSheet'

interface FileActionsHost {
  /** The folder that the list shows. */
  folder: string
  openNote: (path: string, mode: NoteMode) => Promise<void>
  /** The open note and the mode in which it is shown. */
  openPath: string | undefined
  openMode: NoteMode | undefined
  renameImage: (path: string) => Promise<void>
  /** Lets go of what is open there, without writing to it. */
  onDeleted: (path: string) => void
}

type Dialog = { kind: 'actions' | 'move' | 'rename'; entry: VaultListEntry }

/** Makes, renames, moves, copies and deletes notes, files and folders. */
export function useFileActions(host: FileActionsHost) {
  const { folder, openNote } = host
  const client = useClient()
  const { t } = useI18n()
  const [newEntry, setNewEntry] = useState<'file' | 'folder' | null>(null)
  const [dialog, setDialog] = useState<Dialog | null>(null)

  /** Resolves to whether it went well; if not, the user has been told why. */
  async function attempt(action: () => Promise<unknown>, failure = ''): Promise<boolean> {
    try {
      await action()
      return true
    } catch (error) {
      return refuse(storageFailureText(t, error) || failure)
    }
  }

  function refuse(reason: string): false {
    void alertUser(reason)
    return false
  }

  const refuseBuiltin = (name: string) => refuse(t('vault.builtin_root_forbidden', { name }))
  const refuseEmpty = () => refuse(t('vault.new.only_dots'))

  async function entryAt(path: string): Promise<VaultListEntry | undefined> {
    const siblings = await client.vaultList(vaultDirname(path), false)
    return siblings.find((entry) => isSameOnPhones(entry.path, path))
  }

  async function createFolder(typed: string): Promise<boolean> {
    const path = joinVaultPath(folder, visibleVaultName(typed))
    if (isBuiltinVaultRootPath(path)) return refuseBuiltin(typed)
    if (path === folder) return refuseEmpty()
    return attempt(() => client.vaultMkdir(path))
  }

  /** An existing note is never written over: it is opened, or the user has to find another name. */
  async function createNote(typed: string, opensExisting = false): Promise<boolean> {
    const name = visibleVaultName(typed)
    const title = name.replace(/\.md$/i, '')
    if (!title) return refuseEmpty()
    const path = joinVaultPath(folder, `${title}.md`)
    const isBuiltin = isBuiltinVaultRootPath(path) || isBuiltinVaultRootPath(name)
    if (isBuiltin && !opensExisting) return refuseBuiltin(title)
    return attempt(async () => {
      const existing = await entryAt(path)
      if (existing && !opensExisting) throw new Error(alreadyExists(vaultBasename(path)))
      if (existing) return openNote(existing.path, 'preview')
      await client.vaultWrite(path, `# ${title}\n\n`)
      await openNote(path, 'edit')
    })
  }

  async function rename(entry: VaultListEntry, typed: string): Promise<boolean> {
    const name = renamedEntryName(typed, entry.path, entry.isDirectory)
    if (!name) return refuseEmpty()
    const path = joinVaultPath(vaultDirname(entry.path), name)
    if (path === entry.path) return true
    if (isBuiltinVaultRootPath(path)) return refuseBuiltin(typed.trim())
    return attempt(() => client.vaultRename(entry.path, path), 'Rename failed')
  }

  async function deleteEntry(path: string, isDirectory: boolean): Promise<void> {
    const question = isDirectory
      ? 'mobile.vault.delete_folder_confirm'
      : 'mobile.vault.delete_confirm'
    if (!(await ask(t(question, { name: vaultBasename(path) })))) return
    await attempt(async () => {
      await client.vaultDelete(path, isDirectory)
      host.onDeleted(path)
    })
  }

  async function promote(path: string): Promise<void> {
    const { openPath, openMode } = host
    await attempt(async () => {
      const note = await client.vaultPromoteConflictCopy(path)
      if (openPath === path) await openNote(note.path, openMode ?? 'preview')
      void alertUser(t('vault.sync_conflict.promoted', { name: vaultBasename(note.path) }))
    }, t('vault.sync_conflict.promote_failed'))
  }

  async function reupload({ path, name }: VaultListEntry): Promise<void> {
    await attempt(async () => {
      await client.vaultSyncReupload(path)
      void alertUser(t('vault.reupload_marked', { name }))
    }, t('vault.reupload_failed'))
  }

  function choose(action: FileAction, entry: VaultListEntry): void {
    setDialog(null)
    const { path, isDirectory } = entry
    const isImage = !isDirectory && vaultFileKind(path) === 'image'
    if (action === 'duplicate') void attempt(() => client.vaultDuplicate(path), 'Duplicate failed')
    if (action === 'reupload') void reupload(entry)
    if (action === 'promote') void promote(path)
    if (action === 'delete') void deleteEntry(path, isDirectory)
    if (action === 'move') setDialog({ kind: 'move', entry })
    if (action === 'rename' && isImage) void host.renameImage(path)
    if (action === 'rename' && !isImage) setDialog({ kind: 'rename', entry })
  }

  return {
    newEntry,
    setNewEntry,
    dialog,
    openActions: (entry: VaultListEntry) => setDialog({ kind: 'actions', entry }),
    closeDialog: () => setDialog(null),
    create: (name: string) => (newEntry === 'folder' ? createFolder(name) : createNote(name)),
    createNote,
    rename,
    deleteEntry,
    choose,
  }
}

const alreadyExists = (name: string) => `A file named "${name}" already exists.`
