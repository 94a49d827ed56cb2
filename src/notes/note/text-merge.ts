import { type TextChange, textChanges } from '@/vault/text/text-changes'

const isSame = (a: TextChange, b: TextChange | undefined) =>
  a.from === b?.from && a.to === b.to && a.insert === b.insert

/**
 * What two writers made of a text, in one. Null when they changed the same place: who wrote what
 * there can't be told any more.
 */
export function mergeTexts(base: string, ours: string, theirs: string): string | null {
  const changes = [...textChanges(base, ours), ...textChanges(base, theirs)]
    .sort((a, b) => a.from - b.from)
    .filter((change, index, all) => !isSame(change, all[index - 1]))
  let merged = ''
  let copied = 0
  for (const [index, { from, to, insert }] of changes.entries()) {
    if (index > 0 && from <= copied) return null
    merged += base.slice(copied, from) + insert
    copied = to
  }
  return merged + base.slice(copied)
}
