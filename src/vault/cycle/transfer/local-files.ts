import { folderOf, nameOf } from '@/platform/files/data-path'
import { type DataEntry, type DataFiles, isSameStamp } from '@/platform/files/files'
import type { VaultFileSystem } from '@/vault/files/vault-file-system'
import { isSameOnPhones } from '@/vault/files/vault-paths'
import { LocalFileChangedError } from '@/vault/wire/errors'
import type { LocalFileState } from '../rules/content-rules'
import { isLocalFsRaceError } from '../rules/path-rules'
import type { SyncRun } from '../run'
import type { StagedFile } from './download'

/**
 * The file on which a change was decided; undefined when there was none. The change is refused
 * with a `LocalFileChangedError` when the user has written something else there since.
 */
type SeenFile = Pick<LocalFileState, 'size' | 'mtimeMs'> | undefined

/** Puts a download in its place. */
export async function placeDownload(
  run: SyncRun,
  path: string,
  staged: StagedFile,
  seen: SeenFile,
): Promise<LocalFileState> {
  const { hash } = staged
  const target = run.vaultFS.vaultPath(path)
  const isInMemory = staged.fs !== run.vaultFS
  const placed = isInMemory && (await writeOver(run, path, await takeBytes(staged), seen))
  if (placed) return { hash, size: placed.size, mtimeMs: placed.mtimeMs }
  return changeUnlessEdited(run, path, seen, async (files) => {
    // What was refused in one step is refused here too, with the reason.
    if (isInMemory) throw new LocalFileChangedError(path)
    await files.rename(run.vaultFS.vaultPath(staged.path), target)
    return contentAt(files, target, hash)
  })
}

/** Null when another file is there than was seen. */
async function writeOver(
  { vaultFS, signal }: SyncRun,
  path: string,
  bytes: Uint8Array<ArrayBuffer>,
  seen: SeenFile,
): Promise<DataEntry | null> {
  signal.throwIfAborted()
  assertNoUnsavedText(vaultFS, path)
  const placed = await vaultFS.writeOver(path, bytes, seen)
  // Text typed meanwhile builds on what was there before: it must not count as an edit of this.
  assertNoUnsavedText(vaultFS, path)
  return placed
}

async function takeBytes({ fs, path }: StagedFile): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = await fs.readFile(path)
  await fs.deleteFile(path)
  return bytes
}

function assertNoUnsavedText({ unsavedTexts }: VaultFileSystem, path: string): void {
  if (unsavedTexts.has(path)) throw new LocalFileChangedError(path)
}

export async function deleteLocalFile(run: SyncRun, path: string, seen: SeenFile): Promise<void> {
  const target = run.vaultFS.vaultPath(path)
  await changeUnlessEdited(run, path, seen, (files) => files.removeFile(target))
  await run.vaultFS.removeEmptyParentDirs(path)
}

/**
 * Moves our text to the conflict copy that the server made of it, and puts the server's text, if
 * it still has one, in its place. Returns what lies where now.
 */
export async function splitConflict(
  run: SyncRun,
  path: string,
  { conflictPath, hash, seen }: { conflictPath: string; hash: string; seen: SeenFile },
  canonical: StagedFile | undefined,
): Promise<{ copy?: LocalFileState; original?: LocalFileState }> {
  const { vaultFS } = run
  const [from, to] = [vaultFS.vaultPath(path), vaultFS.vaultPath(conflictPath)]
  return changeUnlessEdited(run, path, seen, async (files) => {
    const isFree = !(await entryAt(files, to))
    if (isFree) await files.rename(from, to)
    else if ((await vaultFS.hashFile(conflictPath)) !== hash) {
      // The user has edited the copy of an earlier attempt, and the server may forget this text.
      await files.rename(from, await freePlaceOfCopy(files, to, hash))
    } else if (!canonical) await files.removeFile(from)
    if (canonical) await files.rename(vaultFS.vaultPath(canonical.path), from)
    return {
      copy: isFree ? await contentAt(files, to, hash) : undefined,
      original: canonical && (await contentAt(files, from, canonical.hash)),
    }
  })
}

/** A name of the same length: a longer one might not fit. Its tag is taken from the text's hash. */
async function freePlaceOfCopy(files: DataFiles, taken: string, hash: string): Promise<string> {
  const [, before, tag = '', after] =
    /^(.*(?:\.sync-conflict-| ))([^./]+)([^/]*)$/s.exec(taken) ?? []
  for (let start = 0; tag && start < hash.length; start += 1) {
    const place = `${before}${hash.slice(start, start + tag.length)}${after}`
    if (!(await entryAt(files, place))) return place
  }
  throw new Error(`Something is in the way: ${nameOf(taken)}`)
}

async function changeUnlessEdited<Result>(
  { lock, vaultFS, signal }: SyncRun,
  path: string,
  seen: SeenFile,
  change: (files: DataFiles) => Promise<Result>,
): Promise<Result> {
  return lock.exclusively(async (files) => {
    signal.throwIfAborted()
    const entry = await entryAt(files, vaultFS.vaultPath(path))
    if (entry && !seen) await assertNamedSo(files, vaultFS.vaultPath(path))
    if (!isSameStamp(entry, seen)) throw new LocalFileChangedError(path)
    assertNoUnsavedText(vaultFS, path)
    const result = await change(files)
    // Text typed meanwhile builds on what was there before: it must not count as an edit of this.
    assertNoUnsavedText(vaultFS, path)
    return result
  })
}

async function assertNamedSo(files: DataFiles, path: string): Promise<void> {
  const name = nameOf(path)
  const names = (await files.list(folderOf(path))).map((entry) => entry.name)
  if (names.includes(name)) return
  const same = names.find((other) => isSameOnPhones(other, name))
  throw new Error(`This device takes its name for that of "${same ?? name}"`)
}

async function entryAt(files: DataFiles, path: string): Promise<DataEntry | undefined> {
  try {
    return await files.stat(path)
  } catch (error) {
    if (isLocalFsRaceError(error)) return undefined
    throw error
  }
}

async function contentAt(files: DataFiles, path: string, hash: string): Promise<LocalFileState> {
  const { size, mtimeMs } = await files.stat(path)
  return { hash, size, mtimeMs }
}
