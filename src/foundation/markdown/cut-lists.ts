/** The sign of a list's item at the left edge: a dash, or a number with its dot or bracket. */
const ITEM = /^(?:[-*+]|(\d{1,9})([.)]))(?=[ \t]|$)/

interface ListItem {
  number?: number
  /** Items with another sign begin another list. */
  sign: string
}

function itemIn(line: string): ListItem | undefined {
  const [sign, number, end] = ITEM.exec(line) ?? []
  return number ? { number: Number(number), sign: end ?? '' } : sign ? { sign } : undefined
}

/**
 * For each piece of a text, the number with which the list at its beginning goes on from the piece
 * before; 0 for a list without numbers, nothing where no list was cut. Writers may number every item
 * "1.", so that the pieces alone don't tell.
 */
export function cutLists(pieces: readonly string[]): (number | undefined)[] {
  let next: ListItem | undefined
  return pieces.map((piece) => {
    const first = itemIn(piece)
    const start = first && first.sign === next?.sign ? (next.number ?? 0) : undefined
    next = itemAfter(piece, start)
    return start
  })
}

/** The item that would go on with the list at the end of a piece, if there is one. */
function itemAfter(piece: string, start: number | undefined): ListItem | undefined {
  let next: ListItem | undefined
  let isBelowText = false
  for (const [index, line] of piece.split('\n').entries()) {
    const item = itemIn(line)
    if (item) {
      const isSame = item.sign === next?.sign
      const number = isSame ? next?.number : index === 0 && start ? start : item.number
      next = { sign: item.sign, number: number === undefined ? undefined : number + 1 }
    } else if (line.trim() && !/^[ \t]/.test(line) && !isBelowText) next = undefined
    isBelowText = line.trim() !== ''
  }
  return next
}
