import { cutText } from './cut-text'
import { withoutReversing } from './reversing-letters'

/** What a stranger says, on one short line: it can neither reword what stands around it nor push it away. */
export function strangersLine(text: string, longest: number): string {
  const line = withoutReversing(text)
    .replace(/[\p{Cc}\s]+/gu, ' ')
    .trim()
  return line.length > longest ? `${cutText(line, longest - 1).trimEnd()}…` : line
}

export const strangersName = (name: string) => strangersLine(name, 40)
