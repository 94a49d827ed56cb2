import type { MemoryCardItem } from '@/api/memory/memory-cards'
import { nonEmptyTrimmed, oneOf } from '@/foundation/values/json-values'
import type { Account } from '../account/accounts'
import { ApiError } from '../core/api-error'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import type { OrbelStore } from '../orbels/orbel-store'
import { suggestTidying } from './card-suggestions'
import type { CardStore } from './cards'

const BASE = '/api/client/memory'
/** Names the cards that the user wrote for all orbels. */
const ABOUT_ME = 'user'

export function registerCards({ signedIn }: ServerCore, orbels: OrbelStore, cards: CardStore) {
  /** The cards of orbels that are gone went with them. */
  const listed = (account: Account): MemoryCardItem[] => {
    const names = new Map(orbels.all(account).map(({ id, name }) => [id, name]))
    return cards
      .all(account)
      .filter(({ orbelId }) => !orbelId || names.has(orbelId))
      .map((item) => ({ ...item, authorName: item.orbelId && names.get(item.orbelId) }))
  }

  signedIn.get(`${BASE}/items`, (c) => {
    const { orbelId, block } = c.req.query()
    const items = listed(c.var.account).filter(
      (item) =>
        (!orbelId || (item.orbelId ?? ABOUT_ME) === orbelId) && (!block || item.block === block),
    )
    return c.json({ items })
  })

  signedIn.post(`${BASE}/items`, async (c) => {
    const { account } = c.var
    const body = await readBody(c)
    const key = nonEmptyTrimmed(body.key)
    const earlier = cards.all(account).find((item) => !item.orbelId && key && item.key === key)
    const fields = { content: requiredText(body, 'content'), key, lockedByUser: true }
    const item = cards.add(account, fields, { action: 'user_add' })
    if (earlier) cards.remove(account, earlier, { action: 'user_delete' })
    return c.json({ item })
  })

  signedIn.patch(`${BASE}/items/:id`, async (c) => {
    const { account } = c.var
    const { content, visibility } = await readBody(c)
    const wanted = oneOf(visibility, ['private', 'shared'])
    if (content === undefined && !wanted) throw new ApiError(400, 'There is nothing to change')
    const patch = {
      ...(content !== undefined && { content: String(content), lockedByUser: true }),
      ...(wanted && { visibility: wanted }),
    }
    const item = cards.get(account, c.req.param('id'))
    const changed = cards.change(account, item, patch, { action: 'user_edit' })
    return c.json({ item: listed(account).find(({ id }) => id === changed.id) })
  })

  signedIn.delete(`${BASE}/items/:id`, (c) => {
    const { account } = c.var
    const item = cards.get(account, c.req.param('id'))
    cards.remove(account, item, { action: 'user_delete' })
    return c.json({ id: item.id })
  })

  signedIn.get(`${BASE}/items/:id/events`, (c) => {
    const events = cards.events(c.var.account, ({ itemId }) => itemId === c.req.param('id'))
    return c.json({ events })
  })

  signedIn.get(`${BASE}/events`, (c) => {
    const { sessionId, limit } = c.req.query()
    const events = cards.events(c.var.account, (event) => event.sessionId === sessionId)
    return c.json({ events: events.slice(0, Number(limit) || 100).reverse() })
  })

  signedIn.post(`${BASE}/events/:id/undo`, (c) => {
    cards.undo(c.var.account, c.req.param('id'))
    return c.json({})
  })

  signedIn.get(`${BASE}/suggestions`, (c) => {
    return c.json({ suggestions: suggestTidying(listed(c.var.account)) })
  })
}
