import { useState } from 'react'
import { hasSameFields } from '@/foundation/values/same-fields'

/**
 * The newest list, with the former record in the place of each that did not change, so that only
 * the rows of changed ones are drawn again.
 */
export function useSteadyList<Item extends { id: string }>(
  newest: Item[] | undefined,
): Item[] | undefined {
  const [steady, setSteady] = useState({ newest, list: newest })
  if (newest === steady.newest) return steady.list
  const list = newest && steady.list ? withKnownItems(newest, steady.list) : newest
  setSteady({ newest, list })
  return list
}

function withKnownItems<Item extends { id: string }>(newest: Item[], known: Item[]): Item[] {
  const knownById = new Map(known.map((item) => [item.id, item]))
  return newest.map((item) => {
    const before = knownById.get(item.id)
    return before && hasSameFields(before, item) ? before : item
  })
}
