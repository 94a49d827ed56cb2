import { createHash, randomUUID } from 'node:crypto'
import type { StateFolder } from '../core/state-folder'
import { openVaultStore } from './vault-store'

interface VaultFile {
  path: string
  size: number
}

/** The notes of an account for the server's own use; devices learn of changes with their next sync. */
export interface VaultFiles {
  /** All files below a folder; without one, all there are. */
  list(folder?: string): VaultFile[]
  read(path: string): Uint8Array<ArrayBuffer> | undefined
  readText(path: string): string | undefined
  write(path: string, content: string | Uint8Array): void
  /** Removes a file, or a folder with all that it holds; tells how many files went. */
  remove(path: string): number
  /** Another one after every change below the folder. */
  revisionOf(folder: string): number
}

export function vaultFiles(state: StateFolder, accountId: string): VaultFiles {
  const { record, contents } = openVaultStore(state, accountId)
  const isWithin = (path: string, folder: string) => !folder || path.startsWith(`${folder}/`)

  function read(path: string) {
    const row = record.rowAt(path)
    return row && !row.deleted ? contents.read(row.versionId) : undefined
  }

  return {
    read,
    list: (folder = '') =>
      record
        .liveRows()
        .filter(({ path }) => isWithin(path, folder))
        .map(({ path, size }) => ({ path, size }))
        .sort((a, b) => (a.path < b.path ? -1 : 1)),
    readText(path) {
      const content = read(path)
      return content && new TextDecoder().decode(content)
    },
    write(path, content) {
      const bytes =
        typeof content === 'string' ? new TextEncoder().encode(content) : new Uint8Array(content)
      const stored = { hash: createHash('sha256').update(bytes).digest('hex'), size: bytes.length }
      const known = record.rowAt(path)
      if (known && !known.deleted && known.hash === stored.hash) return
      const versionId = randomUUID()
      contents.write(versionId, bytes)
      record.atomically(() => {
        record.contents.put(versionId, stored)
        record.changeRow({ path, versionId, ...stored, deleted: false })
      })
    },
    remove(path) {
      const gone = record.liveRows().filter((row) => row.path === path || isWithin(row.path, path))
      record.atomically(() => {
        for (const row of gone) record.changeRow({ ...row, deleted: true })
      })
      return gone.length
    },
    revisionOf: (folder) =>
      [...record.rowsAfter(0)]
        .filter(({ path }) => isWithin(path, folder))
        .reduce((newest, { syncSeq }) => Math.max(newest, syncSeq), 0),
  }
}
