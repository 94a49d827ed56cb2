import { expect, test } from 'vitest'
import { isNetworkErrorText } from './network-errors'

test.each([
  ['TypeError: Failed to fetch', true],
  // An iPhone says it so.
  ['TypeError: Load failed', true],
  // So does the phones' plugin for files.
  ['Failed to connect to server.', true],
  ['Download failed (404)', false],
  ['The request timed out.', true],
  ['Network error: invalid cloud session payload.', true],
  ['getaddrinfo EAI_AGAIN', true],
  ['HTTP 500', false],
  ['Invalid password', false],
])('%s', (text, aboutNetwork) => {
  expect(isNetworkErrorText(text)).toBe(aboutNetwork)
})
