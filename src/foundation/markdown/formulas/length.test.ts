import { expect, test } from 'vitest'
import { isEndlessFormula } from './length'

const doubled = (times: number) =>
  Array.from(
    { length: times },
    (_, n) =>
      `\\def\\${'abcdefghijklmnop'[n + 1]}{\\${'abcdefghijklmnop'[n]}\\${'abcdefghijklmnop'[n]}}`,
  ).join('')

test.each([
  ['no command of its own', 'x^2 + \\sqrt{y}'.repeat(3000), false],
  [
    'commands as authors use them',
    '\\newcommand{\\R}{\\mathbb{R}}\\newcommand{\\norm}[1]{\\|#1\\|} \\norm{x} \\in \\R'.repeat(20),
    false,
  ],
  ['one that is followed by blanks only', `\\def\\a${' '.repeat(100_000)}`, true],
  ['many uses of a long one', `\\def\\x{${'y'.repeat(1500)}}${'\\x'.repeat(700)}`, true],
  ['each twice the one before', `\\def\\a{xx}${doubled(15)}\\p`, true],
  ['the one before defined later', `${doubled(15)}\\def\\a{xx}\\p`, true],
  [
    'an argument written twice, again and again',
    `\\newcommand\\f[1]{#1#1}${'\\f{'.repeat(20)}x${'}'.repeat(20)}`,
    true,
  ],
  ['itself', '\\def\\a{\\a\\a}\\a', true],
])('finds formulas without end, and soon: %s', (_, tex, expected) => {
  const before = process.cpuUsage()
  expect(isEndlessFormula(tex)).toBe(expected)
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(3000)
})
