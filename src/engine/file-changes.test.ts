import { expect, test } from 'vitest'
import { type FileChange, textWithout } from './file-changes'

const file = { isVault: true, storePath: 'a.md' }
const changeOf = (before?: string, after?: string): FileChange => {
  return { ...file, before, after, sessionId: '', replyId: '' }
}

test.each([
  ['Long\nold', 'Short', 'Short\nMine', 'Long\nold\nMine'],
  ['Long\nold', 'Short', 'Long\nold\nMine', 'Long\nold\nMine'],
  ['Long\nold', undefined, 'Long\nMine', 'Long\nold\nMine'],
  [undefined, 'New', 'New\nMine', 'Mine'],
])('an agent made %j into %j, and the user %j: undone, it is %j', (before, after, now, left) => {
  expect(textWithout(changeOf(before, after), now)).toBe(left)
})
