import { normalizeVaultPath } from './vault-paths'

/** A top-level folder that the vault shows even before anything is in it. */
interface BuiltinVaultFolder {
  root: string
  /** Picks the marker of its row. */
  tone: 'inbox' | 'miniprog' | 'miniprog_data'
  /** Files in it open as a preview, not in the editor. */
  defaultReadOnly: boolean
  /** "twice" asks two times before a file in it is edited. */
  editConfirm: 'none' | 'twice'
}

const BUILTIN_VAULT_FOLDERS: readonly BuiltinVaultFolder[] = [
  { root: 'Inbox', tone: 'inbox', defaultReadOnly: false, editConfirm: 'none' },
  { root: 'miniprog', tone: 'miniprog', defaultReadOnly: true, editConfirm: 'none' },
  { root: 'miniprog_data', tone: 'miniprog_data', defaultReadOnly: true, editConfirm: 'twice' },
]

export const BUILTIN_VAULT_ROOTS = BUILTIN_VAULT_FOLDERS.map(({ root }) => root)

const MARKERS = {
  inbox: ' is-builtin-inbox',
  miniprog: ' is-builtin-miniprog',
  miniprog_data: ' is-builtin-miniprog-data',
}

/** The built-in folder that a path is in, or is. */
export function builtinVaultFolderOf(path: string): BuiltinVaultFolder | null {
  const [first] = path.trim().replaceAll('\\', '/').replace(/^\/+/, '').split('/')
  return BUILTIN_VAULT_FOLDERS.find(({ root }) => root === first) ?? null
}

function builtinFolderAt(path: string): BuiltinVaultFolder | undefined {
  const normalized = normalizeVaultPath(path)
  return BUILTIN_VAULT_FOLDERS.find(({ root }) => root === normalized)
}

export function isBuiltinVaultRootPath(path: string): boolean {
  return builtinFolderAt(path) !== undefined
}

/** Why no file can have exactly this path. */
export function builtinVaultFolderFileError(path: string): string {
  const name = normalizeVaultPath(path) || path
  return `"${name}" is a built-in vault folder name; create files under it (e.g. ${name}/note.md), not a file with that exact path.`
}

/** The class that marks the row of a built-in folder, with a blank before it; else nothing. */
export function builtinVaultFolderClass(path: string): string {
  const folder = builtinFolderAt(path)
  return folder ? MARKERS[folder.tone] : ''
}
