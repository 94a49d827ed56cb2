import { differenceOf, type TextChange } from '@/vault/text/text-changes'

/**
 * Both changes of a text in one. Null when they touch: who wrote what there can't be told any more.
 */
export function mergeTexts(base: string, ours: string, theirs: string): string | null {
  if (ours === theirs || theirs === base) return ours
  if (ours === base) return theirs
  const [first, second] = [differenceOf(base, ours), differenceOf(base, theirs)].sort(
    (a, b) => a.from - b.from,
  ) as [TextChange, TextChange]
  if (first.to >= second.from) return null
  return [
    base.slice(0, first.from),
    first.insert,
    base.slice(first.to, second.from),
    second.insert,
    base.slice(second.to),
  ].join('')
}
