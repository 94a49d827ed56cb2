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
  // Who adds a line at the end often leaves out its own end: the earlier one would become an empty line.
  const earlier = after.endsWith('\n') ? before : before?.replace(/\n$/, '')
  const [then, since] = [placesOf(after, earlier), placesOf(after, now)]
  const lines = since.flatMap(({ line, isSame, added }, at) => {
    const { isSame: wasThere, added: old = [] } = then[at] ?? {}
    // They may have brought some of the earlier ones back by hand.
    const own = added.filter((text) => !text.trim() || !old.includes(text))
    // An empty line belongs to what the user has written below it.
    const stays = isSame && (wasThere || (!line.trim() && own.length > 0))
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
