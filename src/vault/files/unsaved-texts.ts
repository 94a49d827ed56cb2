import { Listeners } from '@/foundation/state/listeners'
import { isWithinVaultPath } from './vault-paths'

/** What an open editor can do with text that it has not written to its note yet. */
export interface UnsavedText {
  save(): Promise<void>
  drop(): void
}

/**
 * Which notes hold text in an open editor that their files do not have yet. Whoever replaces,
 * moves or deletes a note asks here first. A folder stands for all the notes below it, the empty
 * path for all there are.
 */
export class UnsavedTexts {
  private readonly texts = new Map<UnsavedText, string>()
  private readonly holdListeners = new Listeners<string>()

  /** Hears of each path for which an editor begins to hold text. */
  readonly onHold = this.holdListeners.add

  /** Editors call this with the first change after a save, and the result once all is written. */
  hold(path: string, text: UnsavedText): () => void {
    this.texts.set(text, path)
    this.holdListeners.notify(path)
    return () => this.texts.delete(text)
  }

  has(path: string): boolean {
    return this.at(path).length > 0
  }

  /** Fails when any text could not be saved, after all have been tried. */
  async save(path = ''): Promise<void> {
    const results = await Promise.allSettled(this.at(path).map((text) => text.save()))
    const failed = results.find((result) => result.status === 'rejected')
    if (failed) throw failed.reason
  }

  drop(path: string): void {
    for (const text of this.at(path)) {
      this.texts.delete(text)
      text.drop()
    }
  }

  private at(place: string): UnsavedText[] {
    return [...this.texts]
      .filter(([, path]) => isWithinVaultPath(path, place))
      .map(([text]) => text)
  }
}
