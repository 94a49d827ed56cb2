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

test('dozens of files that agents fill later leave the user’s own words in reach', () => {
  const speech = changeOf('Mine'.repeat(4000), 'Short', 'own')
  const page = 'x'.repeat(15_000)
  const pages = Array.from({ length: 200 }, (_, at) => ({
    ...changeOf(at % 2 ? undefined : 'old', page, `${at}`),
    isVault: at % 2 === 1,
    storePath: `${at}.md`,
  }))
  expect(stepsOf(file, pages.reduce(withChange, [speech])).undo).toEqual(speech)
})
