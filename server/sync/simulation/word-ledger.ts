const WORD = /\bword\d+\b/g

/** Every word that users wrote, and who of them chose to give it up again. */
export class WordLedger {
  private readonly givenUpBy = new Map<string, Set<string>>()
  private count = 0

  newWord(): string {
    this.count += 1
    return `word${this.count}`
  }

  recordWritten(user: string, text: string): void {
    for (const word of wordsOf(text)) this.usersWithout(word).delete(user)
  }

  /** `kept` holds what has replaced the text, if anything. */
  recordGivenUp(user: string, text: string, kept = ''): void {
    const stay = new Set(wordsOf(kept))
    for (const word of wordsOf(text)) if (!stay.has(word)) this.usersWithout(word).add(user)
  }

  missingFrom(texts: Iterable<string>): string[] {
    const found = new Set([...texts].flatMap(wordsOf))
    return [...this.givenUpBy]
      .filter(([word, users]) => !users.size && !found.has(word))
      .map(([word]) => word)
  }

  private usersWithout(word: string): Set<string> {
    const users = this.givenUpBy.get(word) ?? new Set()
    this.givenUpBy.set(word, users)
    return users
  }
}

const wordsOf = (text: string): string[] => text.match(WORD) ?? []
