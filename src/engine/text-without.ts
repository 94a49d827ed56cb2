import { diffLines } from '@/foundation/values/line-diff'
import { mergeTexts } from '@/vault/text/text-changes'
import type { FileChange } from './file-changes'

/** Some lines as an agent left them, as they are now, and as they were before it. */
type Passage = [left: string[], now: string[], before: string[]]

/**
 * What is left of a text without a change. What the user has written since stays in its place, and what they
 * have deleted stays away, unless nothing would be left.
 */
export function textWithout({ before, after = '' }: FileChange, now?: string): string | undefined {
  if (now === after) return before
  // The user has deleted it and wants it back. One that an agent made has no earlier text.
  if (!now?.trim()) return before ?? (after || undefined)
  const text = passagesOf(after, now, before ?? '')
    .map(withoutChange)
    .join('')
    .slice(0, -1)
  return text.trim() ? text : before
}

/** Each but the first begins with a line that nobody has changed. */
function passagesOf(left: string, now: string, before: string): Passage[] {
  const passages: Passage[] = []
  const texts = [left, now, before].map((text) => linesInPlaceOf(left, text))
  for (const place of texts[0]?.keys() ?? []) {
    const lines = texts.map((places) => places[place])
    if (place === 0 || lines.every((line) => line?.isSame)) passages.push([[], [], []])
    passages.at(-1)?.forEach((text, at) => void text.push(...(lines[at]?.lines ?? [])))
  }
  return passages
}

/** What stands in the other text before the first line, and then in place of each one. */
function linesInPlaceOf(text: string, other: string) {
  const places: { isSame: boolean; lines: string[] }[] = [{ isSame: false, lines: [] }]
  for (const row of diffLines(text, other)) {
    if (row.type !== 'add') places.push({ isSame: row.type === 'same', lines: [] })
    if (row.type !== 'del') places.at(-1)?.lines.push(row.text)
  }
  return places
}

const written = (lines: string[]) => lines.map((line) => `${line}\n`).join('')

function withoutChange([left, now, before]: Passage): string {
  const merged = mergeTexts(written(left), written(now), written(before))
  if (merged !== null) return merged
  // Both have changed the same words. Of the agent's lines, those go that the user has left as they were.
  const [byAgent, earlier] = [new Set(left), new Set(before)]
  const rows = diffLines(before.join('\n'), now.join('\n')).filter(({ type, text }) => {
    if (type === 'same' || !byAgent.has(text)) return true
    return type === 'add' && earlier.has(text)
  })
  return written(rows.map(({ text }) => text))
}
