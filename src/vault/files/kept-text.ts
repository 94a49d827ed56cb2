import { readLocalJson, removeLocal, writeLocal } from '@/foundation/state/local-store'
import { asText, finiteNumber, parseJson } from '@/foundation/values/json-values'
import { recordReader } from '@/foundation/values/record-reader'
import type { DataFiles } from '@/platform/files/files'
import { getHost } from '@/platform/host'
import { readDataTextFile, writeDataTextFile } from './data-text-files'

const readCopy = recordReader<{ number: number; text: string }>(
  { number: finiteNumber, text: asText },
  {},
)

/**
 * A small text that is there again however the app ended. A page that is closed doesn't live to see a
 * file written, but local storage takes a text at once. A browser that is killed forgets what was done
 * to its local storage in the last minute, but not a file. So each copy is numbered: the newest counts.
 */
export class KeptText {
  private number = 0
  /** The newest text, once it is stored. */
  private stored: string | null = null

  constructor(
    private readonly key: string,
    private readonly path: string,
    private readonly files: DataFiles = getHost().files,
  ) {}

  /** What the last run has left; to be called before anything is kept. */
  async read(): Promise<string | null> {
    const inFile = parseJson((await readDataTextFile(this.path, this.files)) ?? '')
    const [newest] = [readLocalJson(this.key), inFile]
      .flatMap((copy) => readCopy(copy) ?? [])
      .sort((one, other) => other.number - one.number)
    this.number = newest?.number ?? 0
    this.stored = newest?.text ?? null
    return this.stored
  }

  /** Ends when the text is in the file. One text waits for the other. */
  async keep(text: string): Promise<void> {
    const number = this.nextNumber()
    this.stored = null
    await writeDataTextFile(this.path, JSON.stringify({ number, text }), this.files)
    if (number !== this.number) return
    removeLocal(this.key)
    this.stored = text
  }

  /** For a page that is about to leave. One that has slept must not put its old text over another tab's. */
  keepAtOnce(text: string): void {
    if (text === this.stored) return
    // A page that waits to begin anew has had keys since it woke up, before it knew of the other tab.
    if (globalThis.document?.body.inert) return
    const copy = JSON.stringify({ number: this.nextNumber(), text })
    if (writeLocal(this.key, copy)) this.stored = text
  }

  private nextNumber(): number {
    this.number += 1
    return this.number
  }
}
