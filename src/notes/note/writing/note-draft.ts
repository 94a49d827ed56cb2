import type { Text } from '@codemirror/state'
import type { MobileClient } from '@/client/mobile-client'
import { shownText, textToFile } from '@/vault/text/file-text'
import { mergeTexts } from '@/vault/text/text-changes'

export type NoteClient = Pick<
  MobileClient,
  'getVaultRoot' | 'vaultRead' | 'vaultWrite' | 'vaultKeepConflictCopy' | 'holdUnsavedText'
>

/** Quiet time after the last key before a note is written. */
export const AUTOSAVE_DELAY_MS = 800

interface DraftOwner {
  /** The user's pause has come. */
  onPause(): void
  /** The text was replaced, or is saved or unsaved now. */
  onChange(): void
  /** Shows a text that came from the file. False while the user is in the middle of a word. */
  show(text: string): boolean
}

/** One note's text on its way between the reader's eyes and the file. */
export class NoteDraft {
  /** As the editor has it, until somebody asks for the words. */
  private newest: string | Text
  /** The text on which the user's builds. The file may hold more already. */
  base: string
  /** The file as it last came from elsewhere: undo may bring back lines that it has no more. */
  private source: string
  private typedChanges = 0
  private savedChanges = 0
  private lastWrite: Promise<void> = Promise.resolve()
  private pause: ReturnType<typeof setTimeout> | undefined
  private release: (() => void) | undefined
  readonly vaultRoot: string

  constructor(
    private readonly client: NoteClient,
    private readonly owner: DraftOwner,
    public path: string,
    content: string,
  ) {
    this.newest = this.base = shownText(content)
    this.source = content
    this.vaultRoot = client.getVaultRoot()
  }

  get text(): string {
    this.newest = this.newest.toString()
    return this.newest
  }

  get isSaved(): boolean {
    return this.savedChanges === this.typedChanges
  }

  typed(text: string | Text): void {
    this.newest = text
    this.typedChanges++
    this.hold()
    clearTimeout(this.pause)
    this.pause = setTimeout(() => this.owner.onPause(), AUTOSAVE_DELAY_MS)
    this.owner.onChange()
  }

  /** Ends when the file holds all that was typed before the call. */
  save(): Promise<void> {
    clearTimeout(this.pause)
    // One after the other, so that an older text never arrives last.
    const writing = this.lastWrite.then(() => this.writeNewest())
    this.lastWrite = writing.catch(() => undefined)
    return writing
  }

  /** What was typed and not written is given up. */
  discard(): void {
    clearTimeout(this.pause)
    this.settle(this.typedChanges)
  }

  follow(path: string): void {
    this.path = path
    if (this.release) this.hold()
  }

  /** Shows what the file holds by now, unless the user has typed since. */
  async readAgain(): Promise<void> {
    const { path, typedChanges } = this
    if (!this.isSaved) return
    const content = await this.read()
    const isCurrent = this.path === path && this.typedChanges === typedChanges
    if (content === null || !isCurrent) return
    const shown = shownText(content)
    if (shown !== this.text) this.source = content
    this.take(shown)
  }

  private async writeNewest(): Promise<void> {
    if (this.isSaved) return
    const found = await this.read()
    // Given up in the meantime.
    if (this.isSaved) return
    // Somebody else has signed in: the words don't belong into their vault.
    if (this.client.getVaultRoot() !== this.vaultRoot) return this.discard()
    // With the keys that were pressed during the reading.
    const { path, text, typedChanges } = this
    const merged = await this.withFound(found)
    const known = found === null ? [this.source] : [found, this.source]
    await this.client.vaultWrite(path, textToFile(merged, known))
    this.base = text
    if (this.typedChanges === typedChanges && merged !== text) this.take(merged)
    this.settle(typedChanges)
  }

  /** Somebody else may have written to the file since it was read: a sync, or an agent. */
  private async withFound(found: string | null): Promise<string> {
    const { path, text, base } = this
    if (found === null) return text
    const merged = mergeTexts(base, text, shownText(found))
    if (merged !== null) return merged
    await this.client.vaultKeepConflictCopy(path, found)
    return text
  }

  private read(): Promise<string | null> {
    return this.client.vaultRead(this.path).then(
      ({ content }) => content,
      () => null,
    )
  }

  private take(text: string): void {
    if (text === this.text) return
    if (!this.owner.show(text)) {
      clearTimeout(this.pause)
      this.pause = setTimeout(() => void this.readAgain(), AUTOSAVE_DELAY_MS)
      return
    }
    this.newest = this.base = text
    this.owner.onChange()
  }

  /** Until it is written, the sync leaves the file alone, and whoever moves or deletes it asks. */
  private hold(): void {
    this.release?.()
    this.release = this.client.holdUnsavedText(this.path, {
      save: () => this.save(),
      drop: () => this.discard(),
    })
  }

  private settle(savedChanges: number): void {
    // A write may end after its text was given up.
    this.savedChanges = Math.max(this.savedChanges, savedChanges)
    if (!this.isSaved) return
    this.release?.()
    this.release = undefined
    this.owner.onChange()
  }
}
