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
  // Agents often end a text otherwise than it was: that would pass for an empty line.
  const earlier = before?.replace(/(.)\n?$/, after.endsWith('\n') ? '$1\n' : '$1')
  const [then, since] = [placesOf(after, earlier), placesOf(after, now)]
  const earlierLines = new Set(then.flatMap(({ added }) => added))
  // They may have done no more than put some of those back by hand.
  const isOwn = since.some(({ added }) => added.some((line) => !earlierLines.has(line)))
  const lines = since.flatMap(({ line, isSame, added }, at) => {
    const { isSame: wasThere, added: old = [] } = then[at] ?? {}
    const own = isOwn ? added : []
    // Only they have changed this line: it stays in its place.
    if (wasThere && !isSame) return [...own, ...old]
    // An empty line belongs to what the user has written beside it.
    const isBeside = own.length > 0 || since[at - 1]?.added.length
    const stays = isSame && (wasThere || (!line.trim() && isBeside))
    return [...(stays ? [line] : []), ...old, ...own]
  })
  const text = lines.join('\n')
  return text.trim() ? text : before
}

/** What stands in another text for each line of this one: the line, if it is the same, and what follows it. */
function placesOf(text: string, other = '') {
  const places = [{ line: '', isSame: false, added: [] as string[] }]
  for (const { type, text: line } of diffLines(text, other)) {
    if (type === 'add') places.at(-1)?.added.push(line)
    else places.push({ line, isSame: type === 'same', added: [] })
  }
  return places
}
