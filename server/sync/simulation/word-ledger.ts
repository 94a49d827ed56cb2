const WORD = /\bword\d+\b/g

/** Every word that users wrote, and those that they chose to give up again. */
export class WordLedger {
  private readonly written = new Set<string>()
  private readonly givenUp = new Set<string>()
  private count = 0

  newWord(): string {
    this.count += 1
    return `word${this.count}`
  }

  noteWritten(text: string): void {
    for (const word of wordsOf(text)) this.written.add(word)
  }

  /** `kept` holds what has replaced the text, if anything. */
  noteGivenUp(text: string, kept = ''): void {
    const stay = new Set(wordsOf(kept))
    for (const word of wordsOf(text)) if (!stay.has(word)) this.givenUp.add(word)
  }

  missingFrom(texts: Iterable<string>): string[] {
    const found = new Set([...texts].flatMap(wordsOf))
    return [...this.written].filter((word) => !found.has(word) && !this.givenUp.has(word))
  }
}

const wordsOf = (text: string): string[] => text.match(WORD) ?? []
