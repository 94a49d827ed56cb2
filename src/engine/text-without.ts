import { diffLines } from '@/foundation/values/line-diff'

/**
 * What is left of a text without a change, line by line. What the user has written since stays, what they have
 * deleted stays away unless nothing would be left, and where both have changed a line, both stand there.
 */
export function textWithout(
  { before, after = '' }: { before?: string; after?: string },
  now: string | undefined,
): string | undefined {
  if (now === after) return before
  // The user has deleted it and wants it back. One that an agent made has no earlier text.
  if (!now?.trim()) return before ?? (after || undefined)
  // They have brought it back by hand.
  if (ended(now) === ended(before)) return before
  const then = placesOf(ended(after), ended(before), true)
  const since = placesOf(ended(after), ended(now))
  const lines = since.flatMap(({ line, isSame, added }, at) => {
    const { isSame: wasThere, added: old = [] } = then[at] ?? {}
    // They have changed it back by hand.
    const own = (wasThere || !isSame) && added.join('\n') === old.join('\n') ? [] : added
    // Only they have changed this line: it stays in its place.
    if (wasThere && !isSame) return [...own, ...old]
    // An empty line belongs to what the user has written above it.
    const stays = isSame && (wasThere || (!line.trim() && since[at - 1]?.added.length))
    return [...(stays ? [line] : []), ...old, ...own]
  })
  const text = lines.join('\n').trimEnd()
  return text && text !== before?.trimEnd() ? text + now.slice(now.trimEnd().length) : before
}

/** How a text ends is nobody's words: agents often leave the last line end out. */
const ended = (text = '') => (text === '' ? '' : text.replace(/(^|[^\n])\n*$/, '$1\n'))

/**
 * What stands in another text for each line of this one: the line, if it is the same, and what follows it. What
 * replaces several lines follows the last of them, or is `spread` over them.
 */
function placesOf(text: string, other = '', spread = false) {
  const places = [{ line: '', isSame: false, added: [] as string[] }]
  let next = 1
  for (const { type, text: line } of diffLines(text, other)) {
    const last = places.length - 1
    if (type === 'add') places[spread ? Math.min(next++, last) : last]?.added.push(line)
    else places.push({ line, isSame: type === 'same', added: [] })
    if (type === 'same') next = places.length
  }
  return places
}
