import { expect, test } from 'vitest'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { findFreeChatReplyDebt, findUnheardMessages, nextMessageToAnswer } from './reply-debt'

const user = (id: string): ChatMessage => ({ id, role: 'user', content: id, createdAt: '' })
const reply = (
  turnOutcome: ChatMessage['turnOutcome'],
  to: string,
  content = 'Yes',
): ChatMessage => ({
  id: `re-${to}`,
  role: 'assistant',
  content,
  createdAt: '',
  turnOutcome,
  replyToMessageIds: [to],
})

const toolExecutions = [{ id: 't', toolName: 'file.write', status: 'success' as const }]

test.each([
  ['a reply answers the message before it', {}, ['u1']],
  ['or those that it names', { replyToMessageIds: ['u1', 'u2'] }, []],
  ['a failed reply answers nothing', { turnOutcome: 'error' as const }, ['u1', 'u2']],
  ['nor does one still being written', { turnOutcome: undefined }, ['u1', 'u2']],
  ['nor a blank one', { content: '<think>Hm</think> ' }, ['u1', 'u2']],
  ['but one that has used tools does', { turnOutcome: 'error' as const, toolExecutions }, ['u1']],
  [
    'however little it has said',
    { turnOutcome: 'interrupted' as const, content: '<think>Hm</think>', toolExecutions },
    ['u1'],
  ],
  ['a stopped one does', { turnOutcome: 'stopped' as const }, ['u1']],
])('%s', (_, change, debt) => {
  const answer: ChatMessage = {
    ...user('a'),
    role: 'assistant',
    turnOutcome: 'complete',
    ...change,
  }
  expect(findFreeChatReplyDebt([user('u1'), user('u2'), answer])).toEqual(debt)
})

test.each([
  ['a finished reply', [user('a'), reply('complete', 'a'), user('b'), user('c')], 'b'],
  ['a stopped reply', [user('a'), user('b'), reply('stopped', 'a')], 'b'],
  ['a reply stopped before its first word', [user('a'), reply('stopped', 'a', '')], undefined],
  [
    'a reply to another message than the stopped one',
    [user('a'), reply('stopped', 'a', ''), user('b'), reply('complete', 'b')],
    undefined,
  ],
  ['a failed reply', [user('a'), user('b'), reply('error', 'a')], 'b'],
  ['the failure of all', [user('a'), reply('error', 'a')], undefined],
  [
    'the failure of all, where the older reply does not say what it is for',
    [
      user('a'),
      { ...reply('error', 'a'), replyToMessageIds: undefined },
      user('b'),
      reply('error', 'b'),
    ],
    undefined,
  ],
  [
    'a reply to a newer message than the failed one',
    [user('a'), reply('error', 'a'), user('b'), reply('complete', 'b')],
    'a',
  ],
  [
    'a message failed twice and another was answered',
    [
      user('a'),
      reply('error', 'a'),
      reply('error', 'a'),
      user('b'),
      user('c'),
      reply('complete', 'b'),
    ],
    'c',
  ],
  ['a reply that answers all', [user('a'), reply('complete', 'a')], undefined],
])('after %s the oldest message still waiting is answered', (_, messages, expected) => {
  expect(nextMessageToAnswer(messages)).toBe(expected)
})

const ended = (...is: Parameters<typeof reply>) => ({ ...reply(...is), finishTime: 'now' })

test.each([
  [
    'what was written during a reply',
    [user('a'), reply('stopped', 'a'), user('b'), user('c')],
    'bc',
  ],
  [
    'the question of a reply without a word',
    [user('a'), reply('stopped', 'a', ''), user('b')],
    'ab',
  ],
  [
    'the question whose turn had come, and those behind it',
    [user('a'), user('b'), user('c'), ended('complete', 'a'), reply('stopped', 'b', '<think>Hm')],
    'bc',
  ],
  ['nothing that the user stopped', [user('a'), ended('stopped', 'a', '')], ''],
  [
    'nothing that tools have begun',
    [user('a'), { ...reply('stopped', 'a', ''), toolExecutions }],
    '',
  ],
  ['nothing that failed, however it waits', [user('a'), ended('error', 'a'), user('b')], 'b'],
  ['nothing before the last reply', [user('a'), user('b'), ended('complete', 'b')], ''],
  ['nothing that others wrote', [{ ...user('a'), origin: 'share' }], ''],
])('when the app ended, unheard was %s', (_, messages, expected) => {
  expect(findUnheardMessages(messages).join('')).toBe(expected)
})
