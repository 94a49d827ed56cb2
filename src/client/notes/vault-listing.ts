import { VaultLoginRequiredError } from '@/vault/accounts/vault-errors'
import type { VaultDirUsage } from '@/vault/files/vault-file-system'
import { vaultBasename, vaultDisplayName } from '@/vault/files/vault-paths'
import { DEFAULT_VAULT_ID } from '@/vault/wire/messages'
import type { MobileClient } from '../mobile-client'
import { assertClaimSettled } from './vault-gate'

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
export interface MeasuredDiskUsage extends VaultDirUsage {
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

export function vaultListingMembers(
  client: Pick<
    MobileClient,
    'authState' | 'syncManager' | 'vaultClaim' | 'vaultDiskUsageCache' | 'vaultDiskUsageInflight'
  >,
): VaultListingMembers {
  const { metadata, vaultFS } = client.syncManager

  function assertVaultReady(): void {
    if (!client.authState.user) throw new VaultLoginRequiredError()
    assertClaimSettled(client.vaultClaim)
  }

  async function vaultList(
    folder = '',
    recursive = true,
    extension = '',
  ): Promise<VaultListEntry[]> {
    assertVaultReady()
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
    client.vaultDiskUsageCache = { ...usage, at: Date.now(), root }
    return usage
  }

  return {
    assertVaultReady,
    vaultList,

    async vaultDiskUsage(force = false) {
      assertVaultReady()
      const known = client.vaultDiskUsageCache
      if (!force && known && isCurrent(known)) {
        return { totalBytes: known.totalBytes, fileCount: known.fileCount }
      }
      client.vaultDiskUsageInflight ??= measureDiskUsage().finally(() => {
        client.vaultDiskUsageInflight = null
      })
      return client.vaultDiskUsageInflight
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
