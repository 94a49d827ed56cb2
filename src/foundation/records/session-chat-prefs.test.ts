import { expect, test } from 'vitest'
import type { SessionChatPrefs } from './chat-records'
import {
  applySessionChatPrefs,
  buildChatPrefsPatch,
  resolveResponseMode,
} from './session-chat-prefs'

const chosen: SessionChatPrefs = {
  freeChat: true,
  freeChatPairReorder: true,
  showProcess: false,
  responseMode: 'detailed',
  narrationPolicy: 'discard',
}

test.each([
  ['nothing', {}, chosen],
  [
    'other choices',
    { freeChat: false, freeChatPairReorder: false, responseMode: 'default', showReplyLinks: true },
    {
      freeChatPairReorder: false,
      showProcess: false,
      responseMode: 'default',
      narrationPolicy: 'discard',
      showReplyLinks: true,
    },
  ],
  [
    'null and unknown values, which clear a choice',
    { freeChat: null, showProcess: null, responseMode: 'terse', narrationPolicy: null },
    { freeChat: true, freeChatPairReorder: true },
  ],
])('a chat takes over what the server says: %s', (_, source, expected) => {
  const chat = { ...chosen }
  applySessionChatPrefs(chat, source)
  expect(chat).toEqual(expected)
})

test('a patch names the pair order twice, keeps null and is nothing when empty', () => {
  expect(buildChatPrefsPatch({ pairReorder: true, responseMode: null })).toStrictEqual({
    pairReorder: true,
    freeChatPairReorder: true,
    responseMode: null,
  })
  expect(buildChatPrefsPatch({})).toBeNull()
})

test('an unknown response mode counts as the default one', () => {
  expect(resolveResponseMode({ responseMode: 'terse' })).toBe('default')
  expect(resolveResponseMode({ responseMode: 'detailed' })).toBe('detailed')
})
