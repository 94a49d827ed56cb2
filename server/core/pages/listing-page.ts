import type { Context } from 'hono'

/** The part of a list that a request asks for with `page` and `pageSize`. */
export function listingPage<Item>(
  c: Context,
  items: readonly Item[],
  { usualSize, maxSize }: { usualSize: number; maxSize: number },
) {
  const page = Math.max(1, Number(c.req.query('page')) || 1)
  const pageSize = Math.min(Math.max(1, Number(c.req.query('pageSize')) || usualSize), maxSize)
  return {
    shown: items.slice((page - 1) * pageSize, page * pageSize),
    page,
    pageSize,
    totalPages: Math.max(1, Math.ceil(items.length / pageSize)),
  }
}
