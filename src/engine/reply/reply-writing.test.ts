import { expect, test } from 'vitest'
import type { ChatMessage, ReplyEvent, ToolExecution } from '@/foundation/records/chat-records'
import { writeReplies } from './reply-writing'

type Told = Partial<ReplyEvent> & Pick<ReplyEvent, 'type'>

const message = (id: string, change: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: id.startsWith('u') ? 'user' : 'assistant',
  content: '',
  createdAt: '2026-01-01T00:00:00.000Z',
  ...change,
})

const tool = (id: string, change: Partial<ToolExecution> = {}): ToolExecution => ({
  id,
  toolName: 'workspace.write',
  status: 'running',
  ...change,
})

/** The messages after each of the events, which are about the reply a1 unless they say otherwise. */
function stepsOf(messages: ChatMessage[], ...events: Told[]): ChatMessage[][] {
  let now = messages
  return events.map((event) => {
    now = writeReplies(now, { messageId: 'a1', ...event } as ReplyEvent)
    return now
  })
}

const write = (messages: ChatMessage[], ...events: Told[]) =>
  stepsOf(messages, ...events).at(-1) ?? messages

test('a reply that its agent began by itself appears with its first words', () => {
  const messages = write(
    [message('u1')],
    { type: 'delta', delta: 'He', toolExecutions: [tool('t1')] },
    { type: 'delta', delta: 'llo' },
    { type: 'tool-start', messageId: 'a9', tool: tool('t2') },
  )
  expect(messages).toMatchObject([
    { id: 'u1' },
    { id: 'a1', role: 'assistant', content: 'Hello', toolExecutions: [{ id: 't1' }] },
  ])
})

test('the steps of a reply only ever grow, also when one tool runs again and again', () => {
  const preparing = true as const
  const runs = ['t1', 't2', 't3'].flatMap((id): Told[] => [
    { type: 'response-started' },
    { type: 'tool-input', tool: tool(id, { preparing }) },
    { type: 'tool-start', tool: tool(id) },
    { type: 'tool-input', tool: tool(id, { preparing }) },
    { type: 'tool-complete', tool: tool(id, { status: 'success' }) },
  ])
  const steps = stepsOf([message('a1')], ...runs)
  const counts = steps.map(([reply]) => reply?.toolExecutions?.length ?? 0)
  expect(counts).toEqual([0, 1, 1, 1, 1, 1, 2, 2, 2, 2, 2, 3, 3, 3, 3])
  expect(steps.at(-1)?.[0]?.toolExecutions?.every(({ status }) => status === 'success')).toBe(true)
})

test.each<[string, ToolExecution, Told, string[]]>([
  ['pending-1', tool('pending-1', { preparing: true }), { type: 'tool-start' }, ['t1']],
  ['live-file_write', tool('live-file_write'), { type: 'tool-complete' }, ['t1']],
  ['another call', tool('t0', { preparing: true }), { type: 'tool-start' }, ['t0', 't1']],
])('of the previews, %s: a run leaves those of other calls', (_, preview, event, ids) => {
  const before = [message('a1', { toolExecutions: [preview] })]
  const [reply] = write(before, { ...event, tool: tool('t1') } as Told)
  expect(reply?.toolExecutions?.map(({ id }) => id)).toEqual(ids)
})

test('the next message of a reply follows the one that it ends', () => {
  const first = message('a1', {
    content: 'One',
    replyToMessageIds: ['u1'],
    toolExecutions: [tool('t1'), tool('t2', { preparing: true })],
  })
  const chunk = { type: 'assistant-chunk', previousMessageId: 'a1', streamId: 's1' } as const
  const next: Told = { ...chunk, messageId: 'a2', chunkIndex: 1, content: '' }
  expect(write([first, message('u2')], next, next)).toMatchObject([
    {
      ...{ id: 'a1', content: 'One', turnOutcome: 'complete', logicalTurnId: 's1', chunkIndex: 0 },
      finishTime: expect.any(String),
      toolExecutions: [{ id: 't1' }],
    },
    { id: 'a2', content: '', logicalTurnId: 's1', chunkIndex: 1, replyToMessageIds: ['u1'] },
    { id: 'u2' },
  ])
})

test('an ended reply says how it ended, and keeps what the end does not name', () => {
  const preparing = true as const
  const reply = message('a1', {
    content: '<think>Hm\n\n*(⚠️ Output token limit reached during deep reasoning.)*',
    modelId: 'm1',
    toolExecutions: [tool('t1', { preparing })],
  })
  expect(write([reply], { type: 'done', consumedCredits: 2 })[0]).toMatchObject({
    content: expect.stringMatching(/^<think>Hm<\/think>\n\n\*\(.*\)\*$/),
    ...{ turnOutcome: 'complete', consumedCredits: 2, modelId: 'm1', toolExecutions: [] },
  })
  expect(write([reply], { type: 'stopped', turnOutcome: 'interrupted' })[0]).toMatchObject({
    turnOutcome: 'interrupted',
  })
  const failure = { error: 'No', streamErrorCode: 'network' }
  expect(write([reply], { type: 'error', ...failure })[0]).toMatchObject({
    ...{ turnOutcome: 'error', streamError: 'No', streamErrorCode: 'network' },
    finishTime: expect.any(String),
  })
})

test('what says nothing new leaves the very same list', () => {
  const messages = [message('a1', { content: 'One', toolExecutions: [tool('t1')] })]
  const nothingNew: Told[] = [
    { type: 'response-started' },
    { type: 'session-preparing' },
    { type: 'delta', delta: '' },
    { type: 'content-snapshot', content: 'One' },
    { type: 'done', messageId: '' },
  ]
  expect(write(messages, ...nothingNew)).toBe(messages)
})
