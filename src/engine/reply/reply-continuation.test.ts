import { expect, test } from 'vitest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { toolRoundsNotice } from './cut-off-notice'
import {
  canContinueReply,
  canRetryReply,
  findContinuableReply,
  findCutOffReply,
  findLastStreamError,
  findRetryableReply,
  resetTurnOutcome,
} from './reply-continuation'

const reply = (change: Partial<ChatMessage> = {}): ChatMessage => ({
  id: 'a1',
  role: 'assistant',
  content: 'abc',
  createdAt: '',
  ...change,
})
const question = reply({ id: 'u1', role: 'user' })
const tool = { id: 't', toolName: 'kb.read', status: 'running' as const }
const notice = toolRoundsNotice(15)

test.each([
  ['still unfinished, with text', {}, true],
  ['finished without an outcome', { finishTime: 'now' }, false],
  ['without anything', { content: ' ' }, false],
  ['with a tool left running', { content: '', finishTime: 'now', toolExecutions: [tool] }, true],
  ['complete', { turnOutcome: 'complete' as const }, false],
  ['complete but cut off', { turnOutcome: 'complete' as const, content: notice }, true],
  ['stopped', { turnOutcome: 'stopped' as const }, true],
  ['failed', { turnOutcome: 'error' as const }, true],
  ['interrupted', { turnOutcome: 'interrupted' as const, content: notice }, false],
  ['by the user', { role: 'user' as const, turnOutcome: 'stopped' as const }, false],
])('a reply that is %s can be continued or not', (_, change, continuable) => {
  expect(canContinueReply(reply(change))).toBe(continuable)
  expect(canContinueReply(reply(change), true)).toBe(false)
})

test('the last reply is offered for continuing and trying again, if a question stands before it', () => {
  const failed = reply({ turnOutcome: 'error', streamError: ' Oh ' })
  const placeholder = reply({ id: 'a2', content: '' })
  expect(findContinuableReply([question, failed, placeholder])).toBe(failed)
  expect(findRetryableReply([question, failed, placeholder])).toBe(failed)
  expect(findRetryableReply([question, failed], true)).toBeUndefined()
  expect(findContinuableReply([failed])).toBeUndefined()
  expect(findContinuableReply([question, failed, question])).toBeUndefined()
  expect(findCutOffReply([question, failed])).toBeUndefined()
  const cutOff = reply({ content: notice, turnOutcome: 'complete' })
  expect(findCutOffReply([question, cutOff])).toBe(cutOff)
})

test('the last failure is told until the user writes again or the reply is written on', () => {
  const failed = reply({ id: 'a2', streamError: ' Oh ', streamErrorCode: 'quota', latency: {} })
  const messages = [question, reply(), failed, reply({ id: 'a3' })]
  expect(findLastStreamError(messages)).toEqual({ messageId: 'a2', error: 'Oh', code: 'quota' })
  expect(findLastStreamError([...messages, question])).toBeNull()
  expect(canRetryReply(failed)).toBe(true)
  expect(resetTurnOutcome(failed)).toStrictEqual(reply({ id: 'a2' }))
})
