import { expect, test } from 'vitest'
import { LinkedFiles } from './linked-files'

const files = new LinkedFiles([
  'Plan.md',
  'work/Plan.md',
  'work/notes/today.md',
  'archive/Old plan.md',
  'journal/Daily.md',
  'archive/daily.md',
  'papers/scan.pdf',
  'trips/rome.md',
  'trips/pics/cat.png',
  'pics/cat.png',
  'pics/图 1.png',
  'pics/Café.png',
  'Café.md',
  'pics/100%.png',
])

test.each([
  ['Plan', 'work/notes/today.md', ['Plan.md']],
  ['Plan', 'work/other.md', ['work/Plan.md']],
  ['../Plan#Next steps|next', 'work/notes/today.md', ['work/Plan.md']],
  ['/plan', 'work/other.md', ['Plan.md']],
  ['old plan', 'Plan.md', ['archive/Old plan.md']],
  ['gone\\Old plan.md', 'Plan.md', ['archive/Old plan.md']],
  ['rome', 'Plan.md', ['trips/rome.md']],
  ['daily', 'Plan.md', ['journal/Daily.md', 'archive/daily.md']],
  ['daily.md', 'Plan.md', ['journal/Daily.md', 'archive/daily.md']],
  ['scan.pdf', 'Plan.md', ['papers/scan.pdf']],
  // As an iPhone once wrote it.
  ['Cafe\u0301', 'trips/rome.md', ['Café.md']],
  ['nowhere', 'Plan.md', []],
  ['#Heading', 'Plan.md', []],
  ['https://example.com/rome.md', 'Plan.md', []],
])('[[%s]] in %s means %j', (target, notePath, expected) => {
  expect(files.linked(target, { notePath, listedFolder: 'trips' })).toEqual(expected)
})

test.each([
  ['pics/cat.png', 'trips/rome.md', 'trips/pics/cat.png'],
  ['/pics/cat.png', 'trips/rome.md', 'pics/cat.png'],
  ['CAT.PNG', 'Plan.md', 'trips/pics/cat.png'],
  ['pics/%E5%9B%BE%201.png', 'Plan.md', 'pics/图 1.png'],
  ['pics/100%.png', 'Plan.md', 'pics/100%.png'],
  ['pics/Cafe\u0301.png', 'Plan.md', 'pics/Café.png'],
  ['pics/dog.png', 'Plan.md', undefined],
  [' ', 'Plan.md', undefined],
  ['https://example.com/pics/cat.png', 'Plan.md', undefined],
  ['//example.com/cat.png', 'Plan.md', undefined],
  ['data:image/png;base64,AA/cat.png', 'Plan.md', undefined],
])('a picture of %s in %s is %s', (source, notePath, expected) => {
  expect(files.embedded(source, notePath)).toBe(expected)
})
