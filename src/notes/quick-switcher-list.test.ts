import { expect, test } from 'vitest'
import { findNotes, scoreQuickSwitcherNote } from './quick-switcher-list'

const note = (path: string) => {
  const title = path.replace(/^.*\//, '').replace(/\.md$/, '')
  return { path, basename: title, title }
}

test.each([
  ['', 'any.md', 1],
  [' PLAN ', 'a/Plan.md', 100],
  ['pl', 'a/Plan.md', 90],
  ['lan', 'a/Plan.md', 60],
  ['a/p', 'a/Plan.md', 30],
  ['pln', 'a/Plan.md', 15],
  ['npl', 'a/Plan.md', 0],
])('%j finds %s with %i', (query, path, score) => {
  expect(scoreQuickSwitcherNote(query, note(path))).toBe(score)
})

test('lists the best first, then by path, and not more than fit a list', () => {
  const notes = ['work/planning.md', 'b/plan.md', 'a/plan.md', 'x.md'].map(note)
  expect(findNotes('plan', notes).map(({ path }) => path)).toEqual([
    'a/plan.md',
    'b/plan.md',
    'work/planning.md',
  ])
  expect(
    findNotes(
      '',
      Array.from({ length: 60 }, (_, n) => note(`${n}.md`)),
    ),
  ).toHaveLength(50)
})
