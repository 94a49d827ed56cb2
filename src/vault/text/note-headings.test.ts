import { expect, test } from 'vitest'
import { findHeadingOffset, listHeadings, parseNoteTarget } from './note-headings'

const NOTE = 'Intro\n# One \n#no\n####### seven\n##  Getting   started\nx\n# ONE'

test('lists the headings of a note with their places', () => {
  expect(listHeadings(NOTE)).toEqual([
    { level: 1, text: 'One', offset: 6, line: 2 },
    { level: 2, text: 'Getting   started', offset: 31, line: 5 },
    { level: 1, text: 'ONE', offset: 55, line: 7 },
  ])
})

test.each([
  ['  Getting STARTED ', 31],
  ['one', 6],
  ['no', null],
  [' ', null],
])('finds the heading %j at %j', (wanted, offset) => {
  expect(findHeadingOffset(NOTE, wanted)).toBe(offset)
})

test.each([
  [' note # a#b ', { note: 'note', heading: 'a#b' }],
  ['#top', { note: '', heading: 'top' }],
  ['note#', { note: 'note' }],
])('the link %j leads to %j', (text, target) => {
  expect(parseNoteTarget(text)).toEqual(target)
})
