/*
 * Gives `readPageMessage` data with a wrong token, id or shape, then a good call, so that a reader
 * that refuses everything fails as well.
 */
import { expect, test } from 'vitest'
import { readPageMessage } from './bridge-messages'

const call = { __orbel: 'token', type: 'call', id: 1, method: 'vault.read' }

test.each([
  ['another page in the same frame', { ...call, __orbel: 'of the page before' }],
  ['a page without a token', { ...call, __orbel: undefined }],
  ['a call that no answer finds', { ...call, id: '1' }],
  ['a text', 'call'],
])('listens to no message of %s', (_, data) => {
  expect(readPageMessage(data, 'token')).toBeUndefined()
  expect(readPageMessage(call, 'token')).toMatchObject({ method: 'vault.read', params: {} })
})
