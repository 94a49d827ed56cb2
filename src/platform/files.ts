/** One entry of a folder in the app's private data directory. */
export interface DataEntry {
  name: string
  isDirectory: boolean
  /** Bytes; 0 for folders. */
  size: number
  /** Milliseconds since the epoch; a rewritten file always gets a later time than it had. */
  mtimeMs: number
}

/**
 * Files of the app's private data directory. Paths use "/" and are relative to that directory.
 * A missing path fails with an error of code ENOENT whose text contains "no such file or directory".
 */
export interface DataFiles {
  list(folder: string): Promise<DataEntry[]>
  stat(path: string): Promise<DataEntry>
  read(path: string): Promise<Uint8Array<ArrayBuffer>>
  readText(path: string): Promise<string>
  /** Hands the file over piece by piece, in order, waiting for each callback. */
  readChunks(
    path: string,
    chunkBytes: number,
    onChunk: (chunk: Uint8Array<ArrayBuffer>) => Promise<void> | void,
  ): Promise<void>
  /** Replaces the whole file in one step, creating its folder: no reader ever sees half of it. */
  write(path: string, content: Uint8Array<ArrayBuffer> | string): Promise<void>
  append(path: string, content: Uint8Array<ArrayBuffer>): Promise<void>
  makeFolder(path: string): Promise<void>
  removeFile(path: string): Promise<void>
  removeFolder(path: string, recursive: boolean): Promise<void>
  /** Moves a file or a whole folder; an existing file at the destination is replaced in one step. */
  rename(from: string, to: string): Promise<void>
  copy(from: string, to: string): Promise<void>
  /** A URL that the web view can show; an object URL in a browser, which its reader revokes. */
  displayUrl(path: string, mimeType: string): Promise<string>
  /** The system's own URI of a file, for other apps and native transfers; null in a browser. */
  nativeUri(path: string): Promise<string | null>
}
