import type { VaultDirUsage } from '@/vault/files/vault-file-system'
import { vaultBasename, vaultDisplayName } from '@/vault/files/vault-paths'
import { DEFAULT_VAULT_ID } from '@/vault/wire/messages'
import type { Vault } from './vault'

const VAULT_DISK_USAGE_CACHE_MS = 60_000

interface VaultListEntry {
  path: string
  name: string
  isDirectory: boolean
  size: number
  modifiedAt: string
  /** The server has lost the file's content. */
  remoteMissing: boolean
}

/** What the vault of one account took up at some time. */
interface MeasuredDiskUsage extends VaultDirUsage {
  at: number
  root: string
}

export interface VaultListingMembers {
  /** Throws unless somebody is signed in and has settled what becomes of older notes. */
  assertVaultReady(): void
  /** Folders are in every list; an extension picks among the files. */
  vaultList(folder?: string, recursive?: boolean, extension?: string): Promise<VaultListEntry[]>
  vaultDiskUsage(force?: boolean): Promise<VaultDirUsage>
  vaultNoteIndex(): Promise<{ path: string; basename: string; title: string }[]>
}

export function vaultListingMembers(vault: Vault): VaultListingMembers {
  const { metadata, vaultFS } = vault.sync
  let measured: MeasuredDiskUsage | undefined
  let measuring: Promise<VaultDirUsage> | undefined

  async function vaultList(
    folder = '',
    recursive = true,
    extension = '',
  ): Promise<VaultListEntry[]> {
    vault.assertReady()
    await vaultFS.ensureRoot()
    const entries = await vaultFS.listFiles(folder, recursive)
    if (!entries.length) {
      console.info(`[vault] list empty root=${vaultFS.getRootDir()} dir=${folder || '(root)'}`)
    }
    const ending = extension && `.${extension.replace(/^\./, '')}`
    const states = metadata.getAllFiles(DEFAULT_VAULT_ID)
    return entries
      .filter(({ isDirectory, path }) => isDirectory || path.endsWith(ending))
      .map(({ path, isDirectory, size, mtimeMs }) => ({
        path,
        name: vaultBasename(path),
        isDirectory,
        size,
        modifiedAt: new Date(mtimeMs).toISOString(),
        remoteMissing: !isDirectory && states[path]?.remoteMissing === true,
      }))
  }

  const isCurrent = ({ at, root }: MeasuredDiskUsage) =>
    root === vaultFS.getRootDir() && Date.now() - at < VAULT_DISK_USAGE_CACHE_MS

  async function measureDiskUsage(): Promise<VaultDirUsage> {
    const root = vaultFS.getRootDir()
    await vaultFS.ensureRoot()
    const usage = await vaultFS.measureDiskUsage()
    measured = { ...usage, at: Date.now(), root }
    return usage
  }

  return {
    assertVaultReady: () => vault.assertReady(),
    vaultList,

    async vaultDiskUsage(force = false) {
      vault.assertReady()
      if (!force && measured && isCurrent(measured)) {
        return { totalBytes: measured.totalBytes, fileCount: measured.fileCount }
      }
      measuring ??= measureDiskUsage().finally(() => {
        measuring = undefined
      })
      return measuring
    },

    async vaultNoteIndex() {
      const entries = await vaultList('', true, 'md')
      return entries
        .filter((entry) => !entry.isDirectory)
        .map(({ path, name }) => {
          const title = vaultDisplayName(name)
          return { path, basename: title, title }
        })
    },
  }
}
