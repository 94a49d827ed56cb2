/*
 * Checks which fact wins when several hold at once: a waiting question over streaming, streaming
 * over a failure, a failure over resting, resting over celebrating. Running tools count only while
 * the chat is streaming.
 */
import { expect, test } from 'vitest'
import { presenceFromChatState } from './figure-mood'

test.each([
  [{}, 'idle'],
  [{ streaming: true, toolsRunning: true, awaitingUser: true, failed: true }, 'wait'],
  [{ failed: true, resting: true }, 'error'],
  [{ failed: true, streaming: true }, 'think'],
  [{ streaming: true, toolsRunning: true, hasReply: true }, 'work'],
  [{ streaming: true, hasReply: true, resting: true }, 'idle'],
  [{ toolsRunning: true, resting: true, celebrating: true }, 'sleep'],
  [{ hasReply: true, celebrating: true }, 'happy'],
])('the face for a chat with %j: %s', (chat, state) => {
  const scene = state === 'wait' ? 'question' : 'none'
  expect(presenceFromChatState(chat)).toEqual({ state, scene })
})
