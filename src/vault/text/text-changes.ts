/** How one text differs from another, and what two writers made of one. */

interface TextChange {
  from: number
  to: number
  insert: string
}

/** The one range that holds all differences, as short as it can be. */
function differenceOf(before: string, after: string): TextChange {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let end = 0
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++
  return { from: start, to: before.length - end, insert: after.slice(start, after.length - end) }
}

/** Every range that differs; the lines between them are the same. */
export function textChanges(before: string, after: string): TextChange[] {
  const changes: TextChange[] = []
  const compare = (old: string[], now: string[], start: number): void => {
    const same = sameLines(old, now)
    if (same.length === 0) {
      const { from, to, insert } = differenceOf(old.join(''), now.join(''))
      if (from < to || insert) changes.push({ from: start + from, to: start + to, insert })
      return
    }
    let [oldLine, nowLine, place] = [0, 0, start]
    for (const [oldSame, nowSame] of [...same, [old.length, now.length] as const]) {
      const between = old.slice(oldLine, oldSame)
      compare(between, now.slice(nowLine, nowSame), place)
      place += between.join('').length + (old[oldSame]?.length ?? 0)
      oldLine = oldSame + 1
      nowLine = nowSame + 1
    }
  }
  compare(linesOf(before), linesOf(after), 0)
  return changes
}

const linesOf = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+$/g) ?? []

type Pair = readonly [oldLine: number, nowLine: number]

/** The lines that both have once, as many as stand in the same order; and those at both ends. */
function sameLines(old: string[], now: string[]): Pair[] {
  const shorter = Math.min(old.length, now.length)
  let start = 0
  while (start < shorter && old[start] === now[start]) start++
  let end = 0
  while (end < shorter - start && old.at(-1 - end) === now.at(-1 - end)) end++

  const places = linesThatStandOnce(now, start, now.length - end)
  const common: Pair[] = []
  for (const [line, oldLine] of linesThatStandOnce(old, start, old.length - end)) {
    const nowLine = places.get(line)
    if (nowLine !== undefined) common.push([oldLine, nowLine])
  }
  return [
    ...Array.from({ length: start }, (_, line): Pair => [line, line]),
    ...longestRise(common),
    ...Array.from({ length: end }, (_, n): Pair => [old.length - end + n, now.length - end + n]),
  ]
}

function linesThatStandOnce(lines: string[], from: number, to: number): Map<string, number> {
  const places = new Map<string, number>()
  const repeated = new Set<string>()
  for (let index = from; index < to; index++) {
    const line = lines[index] ?? ''
    if (places.has(line)) repeated.add(line)
    places.set(line, index)
  }
  for (const line of repeated) places.delete(line)
  return places
}

interface Step {
  pair: Pair
  before: Step | undefined
}

/** Of pairs in the order of the old text, the most that are also in the order of the new one. */
function longestRise(pairs: Pair[]): Pair[] {
  /** The end of the best row of each length: the one that leaves the most room behind it. */
  const ends: Step[] = []
  for (const pair of pairs) {
    let [low, high] = [0, ends.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if ((ends[middle] as Step).pair[1] < pair[1]) low = middle + 1
      else high = middle
    }
    ends[low] = { pair, before: ends[low - 1] }
  }
  const row: Pair[] = []
  for (let step = ends.at(-1); step; step = step.before) row.unshift(step.pair)
  return row
}

const isSame = (a: TextChange, b: TextChange | undefined) =>
  a.from === b?.from && a.to === b.to && a.insert === b.insert

/**
 * What two writers made of a text, in one. Null when they changed the same place: who wrote what
 * there can't be told any more.
 */
export function mergeTexts(base: string, ours: string, theirs: string): string | null {
  // Nearly always: to compare the lines of a long note would hold up the next key.
  if (theirs === base) return ours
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
