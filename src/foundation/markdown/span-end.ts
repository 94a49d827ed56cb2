/**
 * Finds where a span of code ends: at the next run of as many marks as begin it, before the border.
 * It is to be asked for later and later places, and reads up to each border once: looking anew for
 * each run that nothing closes would hold up whoever reads a text full of them.
 */
export function spanEndFinder(
  text: string,
  border: string,
): (from: number, marks: number) => number | undefined {
  const next = new RegExp(`(\`+)|${border}`, 'g')
  /** Where the last run of so many marks ends before the border. */
  const lastEnds = new Map<number, number>()
  let borderAt = -1

  function readToBorder(from: number): void {
    lastEnds.clear()
    next.lastIndex = from
    let match = next.exec(text)
    for (; match?.[1]; match = next.exec(text)) lastEnds.set(match[1].length, next.lastIndex)
    borderAt = match?.index ?? text.length
  }

  return (from, marks) => {
    if (from > borderAt) readToBorder(from)
    const lastEnd = lastEnds.get(marks) ?? 0
    const run = /`+/g
    run.lastIndex = from
    while (run.lastIndex < lastEnd) {
      if (run.exec(text)?.[0].length === marks) return run.lastIndex
    }
    return undefined
  }
}
