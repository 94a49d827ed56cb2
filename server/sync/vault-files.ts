import { createHash, randomUUID } from 'node:crypto'
import { ApiError } from '../core/api-error'
import type { StateFolder } from '../core/state/state-folder'
import { MAX_NAME_BYTES, MAX_PATH_LENGTH } from './sync-rules'
import type { VaultRecord } from './vault-record'
import { openVaultStore } from './vault-store'

interface VaultFile {
  path: string
  size: number
  /** The greater, the newer its last change. */
  syncSeq: number
}

/** The notes of an account for the server's own use; devices learn of changes with their next sync. */
export interface VaultFiles {
  /** All files below a folder; without one, all there are. */
  list(folder?: string): VaultFile[]
  read(path: string): Uint8Array<ArrayBuffer> | undefined
  readText(path: string): string | undefined
  /** Fails with `INVALID_ARGUMENT` where devices could not store a file of this name. */
  write(path: string, content: string | Uint8Array): void
  /** Removes a file, or a folder with all that it holds; tells how many files went. */
  remove(path: string): number
  /** Does all that `change` asks for, or nothing of it when it fails. */
  atomically(change: () => void): void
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
        .map(({ path, size, syncSeq }) => ({ path, size, syncSeq }))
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
      if (!known || known.deleted) assertUsable(path, record)
      else if (known.hash === stored.hash) return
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
    atomically: (change) => record.atomically(change),
    revisionOf: (folder) =>
      [...record.rowsAfter(0)]
        .filter(({ path }) => isWithin(path, folder))
        .reduce((newest, { syncSeq }) => Math.max(newest, syncSeq), 0),
  }
}

/** One name can't be that of a file and of a folder, and disks take no longer ones. */
function assertUsable(path: string, record: VaultRecord): void {
  const parts = path.split('/')
  const refuse = (reason: string) => new ApiError(400, reason, 'INVALID_ARGUMENT')
  if (path.length > MAX_PATH_LENGTH) throw refuse('This name is too long')
  const long = parts.find((part) => Buffer.byteLength(part) > MAX_NAME_BYTES)
  if (long) throw refuse(`This name is too long: ${long}`)
  if (record.hasRowsBelow(path)) throw refuse(`This is the name of a folder: ${path}`)
  for (let depth = 1; depth < parts.length; depth += 1) {
    const folder = parts.slice(0, depth).join('/')
    const row = record.rowAt(folder)
    if (row && !row.deleted) throw refuse(`This is a file and can't hold others: ${folder}`)
  }
}
