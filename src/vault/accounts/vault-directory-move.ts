import type { DataFiles } from '@/platform/files/files'
import { getHost } from '@/platform/host'
import { countVisibleEntries, countVisibleFiles } from './visible-entries'

export interface VaultMoveProgress {
  phase: 'preparing' | 'moving' | 'finishing'
  /** Files. */
  done: number
  total: number
}

/** Ends after the screen has had its turn to show the progress. */
type Report = (phase: VaultMoveProgress['phase'], done: number, total?: number) => Promise<void>

const RENAME_LIMIT_MS = 20_000
const COPY_LIMIT_MS = 120_000

/**
 * Moves a folder with all that is in it. Whenever the app is killed, one of the two folders holds
 * everything: what has to be copied grows beside the destination and takes its place at the end.
 */
export async function moveVaultDirectory(
  from: string,
  to: string,
  onProgress: (progress: VaultMoveProgress) => void = () => undefined,
  files: DataFiles = getHost().files,
): Promise<void> {
  const report: Report = async (phase, done, total = done) => {
    onProgress({ phase, done, total })
    await new Promise((resolve) => setTimeout(resolve))
  }

  await report('preparing', 0)
  const moved = await countVisibleEntries(to, files)
  if (moved && (await countVisibleEntries(from, files))) {
    throw new Error(`Destination already has files: ${to}`)
  }
  // An earlier move came to its end unnoticed.
  if (moved) return report('finishing', moved)
  await files.stat(from).catch(() => {
    throw new Error(`Source vault missing: ${from}`)
  })
  for (const leftover of [to, wholeCopyOf(to), fileCopyOf(to)]) {
    await files.removeFolder(leftover, true).catch(() => undefined)
  }

  const total = await countVisibleFiles(from, files)
  await report('moving', 0, total)
  try {
    await withMoveTimeout(RENAME_LIMIT_MS, 'Vault rename', files.rename(from, to))
  } catch (error) {
    console.warn('[mobile-vault-account] rename failed/timed out, verifying paths:', error)
    if (!(await hasArrived(from, to, error, files))) {
      await copyBeside(from, to, total, report, files)
      await report('finishing', total)
      await files.removeFolder(from, true).catch(() => undefined)
      return
    }
  }
  await report('moving', total)
}

/** A rename that took too long may have come to its end since. */
async function hasArrived(
  from: string,
  to: string,
  renameError: unknown,
  files: DataFiles,
): Promise<boolean> {
  if (!(await countVisibleEntries(to, files))) return false
  if (!(await countVisibleEntries(from, files))) return true
  throw new Error(
    `Vault move left both source and destination with files (from=${from}, to=${to}). ${renameError}`,
  )
}

async function copyBeside(
  from: string,
  to: string,
  total: number,
  report: Report,
  files: DataFiles,
): Promise<void> {
  try {
    const copy = wholeCopyOf(to)
    await withMoveTimeout(COPY_LIMIT_MS, 'Vault copy', files.copy(from, copy))
    if ((await countVisibleFiles(copy, files)) < total) throw new Error('Vault copy is incomplete.')
    await files.rename(copy, to)
    await report('moving', total)
  } catch (error) {
    if (await hasArrived(from, to, error, files)) return
    console.warn('[mobile-vault-account] directory copy failed, copying file-by-file:', error)
    let done = 0
    const onFile = async () => {
      done += 1
      if (done % 3 === 1 || done >= total) await report('moving', done, Math.max(total, done))
    }
    await copyDirectoryTree(from, fileCopyOf(to), onFile, files)
    await files.rename(fileCopyOf(to), to)
  }
}

const wholeCopyOf = (folder: string) => `${folder}.copy`
/** Has its own name because the copy above may still be growing after its time was over. */
const fileCopyOf = (folder: string) => `${folder}.copy-by-file`

/** Copies everything, hidden entries too, one file after another. */
export async function copyDirectoryTree(
  from: string,
  to: string,
  onFile: () => Promise<void>,
  files: DataFiles = getHost().files,
): Promise<void> {
  await files.makeFolder(to)
  for (const { name, isDirectory } of await files.list(from)) {
    const [source, target] = [`${from}/${name}`, `${to}/${name}`]
    if (isDirectory) {
      await copyDirectoryTree(source, target, onFile, files)
    } else {
      await files.copy(source, target)
      await onFile()
    }
  }
}

/** Only stops waiting; the phone may still finish the work. */
async function withMoveTimeout<Result>(
  limitMs: number,
  label: string,
  work: Promise<Result>,
): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error(`${label} timed out after ${limitMs}ms`)), limitMs)
  })
  return Promise.race([work, limit]).finally(() => clearTimeout(timer))
}
