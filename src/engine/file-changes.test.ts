import { expect, test } from 'vitest'
import { type FileChange, stepsOf, withChange } from './file-changes'

const file = { isVault: true, storePath: 'a.md' }
const changeOf = (before?: string, after?: string, replyId = ''): FileChange => {
  return { ...file, before, after, sessionId: '', replyId }
}

test('replies that end with the text that was there leave nothing to undo', () => {
  const shortened = changeOf('Long', 'Short', 'one')
  const same = changeOf('Short', 'Short', 'two')
  const thereAndBack = [changeOf('Short', 'Odd', 'three'), changeOf('Odd', 'Short', 'three')]
  const changes = [same, ...thereAndBack].reduce(withChange, [shortened])
  expect(stepsOf(file, changes).undo).toEqual(shortened)
})

/** So many changes of 20,000 letters each, made by as many replies. */
const changesOf = (count: number, nameOf: (at: number) => string, isVault = true) =>
  Array.from({ length: count }, (_, at) => ({
    ...changeOf('x'.repeat(10_000), 'y'.repeat(10_000), `${at}`),
    isVault,
    storePath: nameOf(at),
  }))

test.each([
  ['dozens of files', changesOf(99, (at) => `chat/${at}.html`, false)],
  ['a long journal that is changed each day', changesOf(99, () => 'Journal.md')],
  ['some other notes', changesOf(20, (at) => `${at}.md`)],
])('the user’s own words can be brought back after work on %s', (_, later) => {
  const full = changesOf(99, (at) => `old/${at}.md`).reduce(withChange, [])
  const shortened = changeOf('Mine'.repeat(4000), 'Short', 'own')
  expect(stepsOf(file, [shortened, ...later].reduce(withChange, full)).undo).toEqual(shortened)
})

test('undoing never passes over a change that has found no room', () => {
  const guide = 'Day\n'.repeat(5000)
  const made = [changeOf(undefined, guide, 'made'), changeOf(guide, 'Night', 'changed')]
  let changes = made
  for (const other of changesOf(40, (at) => `${at}.md`)) {
    changes = withChange(changes, other)
    expect(stepsOf(file, changes).undo?.replyId).not.toBe('made')
  }
  expect(stepsOf(file, changes).undo).toBeUndefined()
})
