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
  if (now.trimEnd() === before?.trimEnd()) return before
  // Agents often end a text otherwise than it was: that would pass for an empty line.
  const earlier = before?.replace(/(.)\n?$/, after.endsWith('\n') ? '$1\n' : '$1')
  const [then, since] = [placesOf(after, earlier, true), placesOf(after, now)]
  const lines = since.flatMap(({ line, isSame, added }, at) => {
    const { isSame: wasThere, added: old = [] } = then[at] ?? {}
    // They have changed it back by hand.
    const own = !isSame && added.join('\n') === old.join('\n') ? [] : added
    // Only they have changed this line: it stays in its place.
    if (wasThere && !isSame) return [...own, ...old]
    // An empty line belongs to what the user has written beside it.
    const isBeside =
      own.length > 0 || since[at - 1]?.added.length || since[at + 1]?.isSame === false
    const stays = isSame && (wasThere || (!line.trim() && isBeside))
    return [...(stays ? [line] : []), ...old, ...own]
  })
  const text = lines.join('\n')
  // How it ends is nobody's words.
  return text.trim() && text.trimEnd() !== before?.trimEnd() ? text : before
}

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
