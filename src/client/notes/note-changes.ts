type Change = (...args: unknown[]) => Promise<unknown>

/**
 * Keeps changes to notes apart from changes of the account. Many take several steps, and the vault
 * must not become another account's between two of them.
 */
export class NoteChanges {
  private readonly running = new Set<Promise<unknown>>()
  private vaultReady: Promise<unknown> = Promise.resolve()

  /** The same members, each call of which waits for the vault and then runs to its end in it. */
  follow<Members extends object>(members: Members): Members {
    const followed = Object.entries<Change>(members as Record<string, Change>).map(
      ([name, change]) => [name, (...args: unknown[]) => this.run(() => change(...args))],
    )
    return Object.fromEntries(followed)
  }

  /**
   * A note written sooner would make the vault look used: old notes would not be offered any more,
   * and those missing from an emptied vault would seem to be deleted by the user.
   */
  beginAfter(vaultReady: Promise<unknown>): void {
    this.vaultReady = vaultReady.catch(() => undefined)
  }

  async ended(): Promise<void> {
    while (this.running.size) await Promise.allSettled(this.running)
  }

  private async whenReady(): Promise<void> {
    let latest: Promise<unknown>
    do {
      latest = this.vaultReady
      await latest
    } while (latest !== this.vaultReady)
  }

  private run(change: () => Promise<unknown>): Promise<unknown> {
    const running = this.whenReady().then(change)
    const end = () => this.running.delete(running)
    this.running.add(running)
    running.then(end, end)
    return running
  }
}
