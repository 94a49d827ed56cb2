import { expect, test } from 'vitest'
import type { ChatStreamEvent, ToolExecution } from '@/foundation/records/chat-records'
import { chatOf, message } from '../state/test-core'
import { applyStreamEvent } from './apply-stream-event'

type Told = Partial<ChatStreamEvent> & Pick<ChatStreamEvent, 'type'>

const apply = (chat: ReturnType<typeof chatOf>, ...events: Told[]) =>
  events.reduce(
    (next, event) =>
      applyStreamEvent(next, { sessionId: 'c1', messageId: 'a1', ...event } as ChatStreamEvent),
    chat,
  )

const tool = (id: string, change: Partial<ToolExecution> = {}): ToolExecution => ({
  id,
  toolName: 'kb.read',
  status: 'running',
  ...change,
})

test('a reply that the client began by itself appears with its first words', () => {
  const chat = apply(
    chatOf('c1', [message('u1')]),
    { type: 'delta', delta: 'He', toolExecutions: [tool('t1')] },
    { type: 'delta', delta: 'llo' },
  )
  expect(chat.messages).toMatchObject([
    { id: 'u1' },
    { id: 'a1', role: 'assistant', content: 'Hello', toolExecutions: [{ id: 't1' }] },
  ])
})

test('tools at work take the place of their previews', () => {
  const toolIds = (...events: Told[]) =>
    apply(chatOf('c1', [message('a1')]), ...events).messages[0]?.toolExecutions?.map(
      ({ id, preparing }) => `${id}${preparing ? '…' : ''}`,
    )
  const preview: Told = { type: 'tool-input', tool: tool('pending-1', { preparing: true }) }
  const input: Told = { type: 'tool-input', tool: tool('t1', { preparing: true }) }
  const started: Told = { type: 'tool-start', tool: tool('t1') }
  expect(toolIds(preview)).toEqual(['pending-1…'])
  expect(toolIds(preview, started, input)).toEqual(['t1'])
  expect(toolIds(started, preview, { type: 'response-started' })).toEqual(['t1'])
})

test('the next message of a reply goes on where the one before was closed', () => {
  const first = message('a1', {
    content: 'One',
    logicalTurnId: 'l1',
    replyToMessageIds: ['u1'],
    toolExecutions: [tool('t1'), tool('t2', { preparing: true })],
  })
  const next: Told = {
    type: 'assistant-chunk',
    messageId: 'a2',
    previousMessageId: 'a1',
    chunkIndex: 1,
    content: '',
  }
  const chat = apply(chatOf('c1', [first]), next, next)
  expect(chat.messages).toMatchObject([
    {
      ...{ id: 'a1', content: 'One', turnOutcome: 'complete', chunkIndex: 0 },
      toolExecutions: [{ id: 't1' }],
    },
    { id: 'a2', content: '', chunkIndex: 1, logicalTurnId: 'l1', replyToMessageIds: ['u1'] },
  ])
})

test('what says nothing new changes nothing', () => {
  const chat = chatOf('c1', [message('a1', { toolExecutions: [tool('t1')] })])
  const nothingNew: Told[] = [
    { type: 'response-started' },
    { type: 'tool-start', messageId: 'a9', tool: tool('t2') },
    { type: 'session-preparing' },
  ]
  expect(apply(chat, ...nothingNew)).toBe(chat)
})
