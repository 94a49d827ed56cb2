import { cutText } from './cut-text'
import { withoutReversing } from './reversing-letters'

const LONGEST = 40

/** A name that a stranger has given: one short line, so that it can't reword the question it stands in. */
export function strangersName(name: string): string {
  const line = withoutReversing(name)
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .trim()
  return line.length > LONGEST ? `${cutText(line, LONGEST - 1).trimEnd()}…` : line
}
