/** One entry of a folder in the app's private data directory. */
export interface DataEntry {
  name: string
  isDirectory: boolean
  /** Bytes; 0 for folders. */
  size: number
  /** Milliseconds since the epoch; a rewritten file always gets a later time than it had. */
  mtimeMs: number
}

/** A file that was written since has another one. */
export type FileStamp = Pick<DataEntry, 'size' | 'mtimeMs'>

export const isSameStamp = (one: FileStamp | undefined, other: FileStamp | undefined): boolean =>
  one?.size === other?.size && one?.mtimeMs === other?.mtimeMs

/**
 * Files of the app's private data directory. Paths use "/" and are relative to that directory;
 * the empty path is the directory itself. Whatever writes, moves or copies to a path creates the
 * folders above it. A missing path fails with a `MissingPathError`.
 */
export interface DataFiles {
  /** The entries directly in a folder, sorted by name. */
  list(folder: string): Promise<DataEntry[]>
  stat(path: string): Promise<DataEntry>
  read(path: string): Promise<Uint8Array<ArrayBuffer>>
  readText(path: string): Promise<string>
  /** Faster than one by one, where files are many; null where no file can be read. */
  readTexts(paths: string[]): Promise<(string | null)[]>
  /** Hands the file over piece by piece, in order, waiting for each callback. */
  readChunks(
    path: string,
    chunkBytes: number,
    onChunk: (chunk: Uint8Array<ArrayBuffer>) => Promise<void> | void,
  ): Promise<void>
  /** Replaces the whole file in one step: no reader, and no later start, finds half of it. */
  write(path: string, content: Uint8Array<ArrayBuffer> | string): Promise<void>
  /**
   * Writes a file unless another one is there than was seen; gives what is there afterwards, or null
   * when it was left alone. Only where one step can do all of that.
   */
  writeOver?(
    path: string,
    content: Uint8Array<ArrayBuffer>,
    seen: FileStamp | undefined,
  ): Promise<DataEntry | null>
  append(path: string, content: Uint8Array<ArrayBuffer>): Promise<void>
  /** An existing folder is no error. */
  makeFolder(path: string): Promise<void>
  /** Removes a file, never a folder. */
  removeFile(path: string): Promise<void>
  removeFolder(path: string, recursive: boolean): Promise<void>
  /**
   * Moves a file or a whole folder. A file replaces a file at the destination in one step;
   * anything else in the way fails.
   */
  rename(from: string, to: string): Promise<void>
  /** Copies a file or a whole folder; what may be in the way is as for `rename`. */
  copy(from: string, to: string): Promise<void>
  /** To be called when something is written that may exist nowhere else. Only browsers need it. */
  keep?(): void
  /**
   * To be called once this page has the app, before anything is changed: what was asked for when the
   * page before it was left is done now. Only browsers need it.
   */
  resume?(): void
  /** A URL that the web view can show; an object URL in a browser, which its reader revokes. */
  displayUrl(path: string, mimeType: string): Promise<string>
}

/** For a store where reading files together is no faster. */
export const readTextsSingly =
  (readText: DataFiles['readText']): DataFiles['readTexts'] =>
  (paths) =>
    Promise.all(paths.map((path) => readText(path).catch(() => null)))

export class MissingPathError extends Error {
  readonly code = 'ENOENT'

  constructor(path: string) {
    super(`ENOENT: no such file or directory, "${path}"`)
    this.name = 'MissingPathError'
  }
}
