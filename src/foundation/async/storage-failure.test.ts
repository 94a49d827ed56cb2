import { expect, test } from 'vitest'
import { translate } from '../i18n/translate'
import { storageFailureText } from './storage-failure'

const FULL = expect.stringContaining('full')

test.each([
  [new DOMException('Current total size too large', 'QuotaExceededError'), FULL],
  [new Error('write failed: ENOSPC (No space left on device)'), FULL],
  [new Error('You can’t save the file “a.md” because the volume “Data” is out of space.'), FULL],
  [new Error('There is already a note "Out of space"'), 'There is already a note "Out of space"'],
])('%s', (error, text) => {
  expect(storageFailureText((key) => translate('en', key), error)).toEqual(text)
})
