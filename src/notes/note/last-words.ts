import { readLocalJson, removeLocal, writeLocal } from '@/foundation/state/local-store'
import { asText, parseJson } from '@/foundation/values/json-values'
import { listOf, nonEmptyText, recordReader } from '@/foundation/values/record-reader'
import { deleteDataFile, readDataTextFile, writeDataTextFile } from '@/vault/files/data-text-files'

/** What was typed into a note and isn't in its file yet. */
interface UnsavedText {
  path: string
  /** The text on which the typed one builds. */
  base: string
  text: string
}

const readAll = listOf(
  recordReader<UnsavedText>({ path: nonEmptyText, base: asText, text: asText }, {}),
)

/** Each account's words come back into its own vault only. */
const keyOf = (vaultRoot: string) => `orbel.mobile.notes.lastWords__${vaultRoot}`
const fileOf = (vaultRoot: string) => `${vaultRoot}-last-words.json`

/** A key must cost nothing that can be felt, so the words of a long note are kept less often. */
const CHARS_PER_MS = 2_000
const SHORTEST_PAUSE_MS = 50

/**
 * Keeps what was typed until it is in its note, for the next start: the app may be killed at any
 * moment, and the note is written only when the user pauses.
 */
export class LastWords {
  /** The vault whose words have changed since they were kept. */
  private outdated: string | null = null
  private isWriting = false
  /** The vaults of which words are kept. */
  private readonly holding = new Set<string>()
  private ends = 0

  constructor(private readonly unsavedIn: (vaultRoot: string) => readonly UnsavedText[]) {}

  /** To be called after each change of what is unsaved. */
  keep(vaultRoot: string): void {
    this.outdated = vaultRoot
    if (!this.isWriting) void this.writeOn()
  }

  /**
   * A page that is reloaded or closed doesn't live to see a file written, but local storage takes a
   * text at once. From a killed app it would be gone.
   */
  keepAtOnce(vaultRoot: string): void {
    this.ends++
    const texts = this.textsOf(vaultRoot)
    if (texts) writeLocal(keyOf(vaultRoot), texts)
    else removeLocal(keyOf(vaultRoot))
  }

  /** What the last start of the app has left. */
  async read(vaultRoot: string): Promise<UnsavedText[]> {
    const atEnd = readLocalJson(keyOf(vaultRoot))
    const inFile = await readDataTextFile(fileOf(vaultRoot))
    if (inFile || atEnd) this.holding.add(vaultRoot)
    return readAll(atEnd ?? parseJson(inFile ?? '')) ?? []
  }

  private textsOf(vaultRoot: string): string {
    const texts = this.unsavedIn(vaultRoot).map(({ path, base, text }) => ({ path, base, text }))
    return texts.length > 0 ? JSON.stringify(texts) : ''
  }

  private async writeOn(): Promise<void> {
    this.isWriting = true
    while (this.outdated !== null) {
      const vaultRoot = this.outdated
      this.outdated = null
      const texts = this.textsOf(vaultRoot)
      await this.write(vaultRoot, texts).catch((error) =>
        console.warn('[vault] the last words are not kept:', error),
      )
      const pause = Math.max(SHORTEST_PAUSE_MS, texts.length / CHARS_PER_MS)
      await new Promise((resolve) => setTimeout(resolve, pause))
    }
    this.isWriting = false
  }

  private async write(vaultRoot: string, texts: string): Promise<void> {
    const { ends } = this
    if (texts) {
      this.holding.add(vaultRoot)
      await writeDataTextFile(fileOf(vaultRoot), texts)
    } else if (this.holding.delete(vaultRoot)) {
      await deleteDataFile(fileOf(vaultRoot))
    } else return
    // What the page has put there meanwhile is newer.
    if (ends === this.ends) removeLocal(keyOf(vaultRoot))
  }
}
