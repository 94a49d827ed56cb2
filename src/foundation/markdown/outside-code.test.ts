import { expect, test } from 'vitest'
import { matchesOutsideCode } from './outside-code'

const signsOutside = (text: string) => [...matchesOutsideCode(text, /[XO]/g)].join('')

test.each([
  ['a span ends at as many marks', '`O` X ``O ` O`` X'],
  ['marks that nothing closes are only marks', '`` X ` X'],
  ['no span goes on in the next paragraph', '` X\n \nX ` X'],
  ['a block ends at a fence of its own', '```a\nO ~~~\nO ```\nO\n```\nX'],
  ['a block that is never closed goes on', 'X\n> - ~~~\nO\n\nO'],
])('what stands in code is not looked at: %s', (_, text) => {
  expect(signsOutside(text)).toBe(text.replace(/[^X]/g, ''))
})

test('runs of marks that nothing closes hold up nobody', () => {
  const runs = Array.from({ length: 4000 }, (_, length) => '`'.repeat(length + 1)).join(' ')
  const before = process.cpuUsage()
  expect(signsOutside(`${runs} X`)).toBe('X')
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(1000)
})
