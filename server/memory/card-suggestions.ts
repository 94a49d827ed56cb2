import type { MemoryCardItem, MemoryCardSuggestion } from '@/api/memory/memory-cards'

/** As many cards of one kind as an orbel keeps before it tidies them. */
const FULL_BLOCK = 6
const STALE_MS = 90 * 24 * 60 * 60_000

function groups(items: MemoryCardItem[], keyOf: (item: MemoryCardItem) => string | undefined) {
  const found = new Map<string, MemoryCardItem[]>()
  for (const item of items) {
    const key = keyOf(item)
    if (key) found.set(key, [...(found.get(key) ?? []), item])
  }
  return [...found.values()]
}

const idsOf = (items: MemoryCardItem[]) => items.map(({ id }) => id)
const wordsOf = ({ content }: MemoryCardItem) => content.toLowerCase().replace(/[\s.。]+$/u, '')
const orbelCount = (items: MemoryCardItem[]) => new Set(items.map(({ orbelId }) => orbelId)).size

/** What the user may want to put in order among all cards. */
export function suggestTidying(items: MemoryCardItem[], now = Date.now()): MemoryCardSuggestion[] {
  const noted = items.filter(({ orbelId }) => orbelId)
  const full = groups(noted, ({ orbelId, block }) => `${orbelId} ${block}`)
    .filter(({ length }) => length >= FULL_BLOCK)
    .map((group): MemoryCardSuggestion => {
      const [{ orbelId, block } = {}] = group
      return { type: 'full', orbelId, block, count: group.length }
    })
  const conflicts = groups(noted, ({ key }) => key)
    .filter((group) => new Set(group.map(wordsOf)).size > 1)
    .map((group): MemoryCardSuggestion => {
      return { type: 'conflict', key: group[0]?.key, itemIds: idsOf(group) }
    })
  const duplicates = groups(noted, wordsOf)
    .filter((group) => orbelCount(group) > 1)
    .map((group): MemoryCardSuggestion => ({ type: 'duplicate', itemIds: idsOf(group) }))
  const stale = noted.filter(
    ({ origin, updatedAt }) => origin === 'inferred' && now - Date.parse(updatedAt) > STALE_MS,
  )
  return [
    ...full,
    ...conflicts,
    ...duplicates,
    ...(stale.length > 0 ? [{ type: 'stale' as const, itemIds: idsOf(stale) }] : []),
  ]
}
