import { randomUUID } from 'node:crypto'

const LIFETIME_MS = 60 * 60 * 1000

interface Transfer {
  accountId: string
  versionId: string
}

/** URLs that are themselves the right to send or fetch one content, for a while. */
export class TransferTickets {
  private readonly open = new Map<string, Transfer & { until: number }>()

  issue(transfer: Transfer): string {
    const now = Date.now()
    // The oldest come first: however many there are, few are looked at.
    for (const [ticket, { until }] of this.open) {
      if (until >= now) break
      this.open.delete(ticket)
    }
    const ticket = randomUUID()
    this.open.set(ticket, { ...transfer, until: now + LIFETIME_MS })
    return ticket
  }

  find(ticket: string): Transfer | undefined {
    const transfer = this.open.get(ticket)
    return transfer && transfer.until >= Date.now() ? transfer : undefined
  }
}
