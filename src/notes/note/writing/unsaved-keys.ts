import { readLocal } from '@/foundation/state/local-store'
import { asText, parseJson } from '@/foundation/values/json-values'
import { listOf, nonEmptyText, recordReader } from '@/foundation/values/record-reader'
import { readDataTextFile } from '@/vault/files/data-text-files'
import { KeptText } from '@/vault/files/kept-text'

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
export class UnsavedKeys {
  /** The vault whose words have changed since they were kept. */
  private outdated: string | null = null
  private isWriting = false
  /** By their vaults, once the words of the last run have been read. */
  private readonly kept = new Map<string, KeptText>()
  /** The vaults of which words are kept. */
  private readonly holding = new Set<string>()

  constructor(private readonly unsavedIn: (vaultRoot: string) => readonly UnsavedText[]) {}

  /** To be called after each change of what is unsaved. */
  keep(vaultRoot: string): void {
    this.outdated = vaultRoot
    if (!this.isWriting) void this.writeOn()
  }

  /** For a page that is about to leave. */
  keepAtOnce(vaultRoot: string): void {
    const texts = this.textsOf(vaultRoot)
    if (texts) this.holding.add(vaultRoot)
    this.kept.get(vaultRoot)?.keepAtOnce(texts)
  }

  /** What the last start of the app has left. */
  async read(vaultRoot: string): Promise<UnsavedText[]> {
    const [key, path] = [keyOf(vaultRoot), fileOf(vaultRoot)]
    const kept = new KeptText(key, path)
    // Earlier versions put the bare texts there.
    const texts = (await kept.read()) ?? readLocal(key) ?? (await readDataTextFile(path))
    if (texts) this.holding.add(vaultRoot)
    this.kept.set(vaultRoot, kept)
    return readAll(parseJson(texts ?? '')) ?? []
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
    if (texts) this.holding.add(vaultRoot)
    else if (!this.holding.delete(vaultRoot)) return
    await this.kept.get(vaultRoot)?.keep(texts)
  }
}
