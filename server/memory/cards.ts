import { randomUUID } from 'node:crypto'
import type { MemoryCardEvent, MemoryCardItem } from '@/api/memory/memory-cards'
import type { Account } from '../account/accounts'
import { ApiError } from '../core/api-error'
import type { StateFolder } from '../core/state/state-folder'

const MAX_LENGTH = 280

interface StoredEvent extends Omit<MemoryCardEvent, 'undoable' | 'content' | 'after'> {
  itemId: string
  /** The chat in which an orbel made the change. */
  sessionId?: string
  before: MemoryCardItem | null
  after: MemoryCardItem | null
}

interface Cards {
  items: MemoryCardItem[]
  /** The oldest first. */
  events: StoredEvent[]
}

interface Change {
  action: string
  sessionId?: string
}

/** The short facts about the user, and how each came to be what it is. */
export class CardStore {
  constructor(private readonly state: StateFolder) {}

  all(account: Account): MemoryCardItem[] {
    return this.recordOf(account).value.items
  }

  get(account: Account, id: string): MemoryCardItem {
    const item = this.all(account).find((known) => known.id === id)
    if (item) return item
    throw new ApiError(404, 'That card is gone', 'MEMORY_ITEM_NOT_FOUND')
  }

  add(account: Account, fields: Partial<MemoryCardItem>, change: Change): MemoryCardItem {
    const item: MemoryCardItem = {
      id: randomUUID(),
      visibility: 'shared',
      block: 'peer',
      origin: 'stated',
      sensitive: false,
      lockedByUser: false,
      updatedAt: new Date().toISOString(),
      ...fields,
      content: checkedContent(fields.content),
    }
    this.replace(account, null, item, change)
    return item
  }

  change(
    account: Account,
    item: MemoryCardItem,
    patch: Partial<MemoryCardItem>,
    change: Change,
  ): MemoryCardItem {
    const next = { ...item, ...patch, updatedAt: new Date().toISOString() }
    next.content = checkedContent(next.content)
    this.replace(account, item, next, change)
    return next
  }

  remove(account: Account, item: MemoryCardItem, change: Change): void {
    this.replace(account, item, null, change)
  }

  /** The newest first. */
  events(account: Account, chosen: (event: StoredEvent) => boolean): MemoryCardEvent[] {
    const { events } = this.recordOf(account).value
    return events
      .filter(chosen)
      .reverse()
      .map(({ before, after, ...event }) => ({
        id: event.id,
        action: event.action,
        createdAt: event.createdAt,
        content: (after ?? before)?.content,
        after: after ? { content: after.content } : undefined,
        undoable: event.sessionId !== undefined && isNewest(events, event),
      }))
  }

  undo(account: Account, eventId: string): void {
    const { events } = this.recordOf(account).value
    const event = events.find(({ id }) => id === eventId)
    if (!event) throw new ApiError(404, 'That change is not known', 'MEMORY_EVENT_NOT_FOUND')
    if (!isNewest(events, event)) {
      throw new ApiError(409, 'The card has changed since', 'MEMORY_EVENT_OVERWRITTEN')
    }
    this.replace(account, event.after, event.before, { action: 'undo' })
  }

  private replace(
    account: Account,
    before: MemoryCardItem | null,
    after: MemoryCardItem | null,
    change: Change,
  ): void {
    const record = this.recordOf(account)
    const { items, events } = record.value
    const itemId = (after ?? before)?.id ?? ''
    const place = items.findIndex(({ id }) => id === itemId)
    if (place < 0) items.push(...(after ? [after] : []))
    else items.splice(place, 1, ...(after ? [after] : []))
    const createdAt = new Date().toISOString()
    events.push({ id: randomUUID(), itemId, createdAt, before, after, ...change })
    record.save()
  }

  private recordOf(account: Account) {
    const name = `${account.id}/memory-cards`
    return this.state.record<Cards>(name, () => ({ items: [], events: [] }))
  }
}

const isNewest = (events: StoredEvent[], { id, itemId }: Pick<StoredEvent, 'id' | 'itemId'>) =>
  events.findLast((event) => event.itemId === itemId)?.id === id

function checkedContent(content: string | undefined): string {
  const text = content?.trim()
  if (text && text.length <= MAX_LENGTH) return text
  throw new ApiError(400, `A card holds 1 to ${MAX_LENGTH} characters`, 'MEMORY_CONTENT_INVALID')
}
