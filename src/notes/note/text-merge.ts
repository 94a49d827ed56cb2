interface Replacement {
  from: number
  to: number
  insert: string
}

/** The one place at which two texts differ, as short as it can be. */
export function differenceOf(before: string, after: string): Replacement {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let end = 0
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++
  return { from: start, to: before.length - end, insert: after.slice(start, after.length - end) }
}

/**
 * Both changes of a text in one. Null when they touch: who wrote what there can't be told any more.
 */
export function mergeTexts(base: string, ours: string, theirs: string): string | null {
  if (ours === theirs || theirs === base) return ours
  if (ours === base) return theirs
  const [first, second] = [differenceOf(base, ours), differenceOf(base, theirs)].sort(
    (a, b) => a.from - b.from,
  ) as [Replacement, Replacement]
  if (first.to >= second.from) return null
  return [
    base.slice(0, first.from),
    first.insert,
    base.slice(first.to, second.from),
    second.insert,
    base.slice(second.to),
  ].join('')
}
