import { asList, isRecord, parseJson } from '@/foundation/values/json-values'
import type { DataFiles } from '@/platform/files/files'
import { readDataTextFile, writeDataTextFile } from '../files/data-text-files'

/**
 * The versions of uploads that were about to be confirmed, by path, in a small file of their own.
 * Written down before the server can have a version, it lets the app know its own text there again,
 * whatever has happened to the answer or to the app.
 */
export class BegunUploads {
  private byPath = new Map<string, string[]>()
  /** Their outcome is in the sync's metadata, but perhaps not on the disk yet. */
  private settled = new Set<string>()
  private lastWrite: Promise<void> = Promise.resolve()
  private nextWrite: Promise<void> | undefined

  constructor(
    private readonly filePath: string,
    private readonly files: DataFiles,
  ) {}

  async read(): Promise<void> {
    const stored = parseJson((await readDataTextFile(this.filePath, this.files)) ?? '')
    for (const [path, versions] of Object.entries(isRecord(stored) ? stored : {})) {
      const known = asList(versions).filter((versionId) => typeof versionId === 'string')
      this.byPath.set(path, [...known, ...(this.byPath.get(path) ?? [])])
    }
  }

  at(path: string): readonly string[] {
    return this.byPath.get(path) ?? []
  }

  /** Resolves when it is on the disk. One write serves all that are waiting. */
  add(path: string, versionId: string): Promise<void> {
    this.byPath.set(path, [...this.at(path), versionId])
    this.nextWrite ??= this.lastWrite
      .catch(() => undefined)
      .then(() => {
        this.nextWrite = undefined
        this.lastWrite = this.write()
        return this.lastWrite
      })
    return this.nextWrite
  }

  /** The server can no longer take over any of them. */
  settle(path: string): void {
    for (const versionId of this.at(path)) this.settled.add(versionId)
  }

  /** To be called before the metadata are written; the result, once they are. */
  forgetSettled(): () => void {
    const { settled } = this
    this.settled = new Set()
    return () => {
      if (!settled.size) return
      for (const [path, versions] of this.byPath) {
        const left = versions.filter((versionId) => !settled.has(versionId))
        if (left.length) this.byPath.set(path, left)
        else this.byPath.delete(path)
      }
    }
  }

  private write(): Promise<void> {
    return writeDataTextFile(
      this.filePath,
      JSON.stringify(Object.fromEntries(this.byPath)),
      this.files,
    )
  }
}
