import { expect, test } from 'vitest'
import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import { outputLimitNotice } from '../reply/cut-off-notice'
import { formatReplayMessages, GO_ON, STOPPED } from './format'

const say = (role: ChatMessage['role'], content: string, tools?: ToolExecution[]): ChatMessage => ({
  id: '',
  role,
  content,
  createdAt: '',
  toolExecutions: tools,
})

const tool = (id: string, change: Partial<ToolExecution>): ToolExecution => ({
  id,
  toolName: 'kb.read',
  status: 'success',
  result: 'The whole file',
  ...change,
})

test('a model reads replies without reasoning, with a line for each finished tool', () => {
  const tools = [
    tool('t1', { summary: 'Read a.md' }),
    tool('', { status: 'error', error: 'Denied' }),
    tool('t3', { status: 'running' }),
    tool('t4', {}),
  ]
  const replayed = formatReplayMessages([
    say('user', 'Read it'),
    say('assistant', '<think>Hm</think>Done', tools),
    say('assistant', '<think>Hm</think>'),
    say('user', 'Go on'),
    say('assistant', '', tools),
  ])
  expect(replayed.map((message) => message.content)).toEqual([
    'Read it',
    `Done

<orbel-tool-result id="t1" name="kb.read" status="success">
Read a.md
</orbel-tool-result>
<orbel-tool-result name="kb.read" status="error">
Denied
</orbel-tool-result>
<orbel-tool-result id="t4" name="kb.read" status="success">
Completed successfully
</orbel-tool-result>`,
    'Go on',
    expect.stringContaining('The whole file'),
  ])
  expect(replayed.at(-1)?.role).toBe('user')
})

test('a reply that was cut off is continued with all that its tools found', () => {
  const found = [tool('t1', { summary: 'Read a.md' })]
  const cutOff = { ...say('assistant', 'So', found), turnOutcome: 'stopped' as const }
  const next = [say('user', '继续'), say('assistant', '')]
  const replayed = formatReplayMessages([say('user', 'Read it'), cutOff, ...next])
  expect(replayed[1]?.content).toContain('The whole file')
  // It may be too much for the model, and the chat has to go on.
  const failed = { ...say('assistant', ''), turnOutcome: 'error' as const }
  const again = formatReplayMessages([say('user', 'Read it'), cutOff, next[0]!, failed, ...next])
  expect(again[1]?.content).not.toContain('The whole file')
  const [reply, results] = formatReplayMessages([say('user', 'Read it'), cutOff]).slice(-2)
  expect(reply?.content).toBe('So')
  expect(results?.content).toContain('The whole file')
  expect(results?.content).toContain(GO_ON)
})

test('a reply that is continued once more still knows what its first part found', () => {
  const part = (text: string, id: string) =>
    say('assistant', `${text}\n\n${outputLimitNotice(text)}`, [
      tool(id, { result: `All of ${id}` }),
    ])
  const goOn = say('user', '继续')
  const messages = [say('user', 'Plan'), part('One', 'a.md'), goOn, part('Two', 'b.md'), goOn]
  const read = (...more: ChatMessage[]) =>
    formatReplayMessages([...messages, ...more]).map(({ content }) => content)
  expect(read().join()).toMatch(/All of a\.md.+All of b\.md/s)
  messages[3]?.toolExecutions?.push(tool('long', { result: 'x'.repeat(60_000) }))
  expect(read().join()).not.toContain('All of a.md')
  expect(read().join()).toContain('All of b.md')
  const done = { ...say('assistant', 'Done'), turnOutcome: 'complete' as const }
  expect(read(done, say('user', 'Thanks')).join()).not.toContain('All of')
})

test('what the user stopped is no open order, unlike what the app’s end cut off', () => {
  const replay = (reply: ChatMessage) =>
    formatReplayMessages([say('user', 'A story'), reply, say('user', 'A quiz')])[1]?.content
  const stopped = { turnOutcome: 'stopped' as const, finishTime: '2026-01-01' }
  const unsaid = say('assistant', '<think>Hm</think>')
  const begun = say('assistant', 'I look', [tool('t1', {})])
  expect(replay({ ...unsaid, ...stopped })).toBe(STOPPED)
  // The user may still have it go on.
  expect(replay({ ...begun, ...stopped })).toMatch(/^I look.+The whole file.+stopped me/s)
  for (const reply of [unsaid, begun]) {
    expect(replay({ ...reply, turnOutcome: 'stopped' })).not.toContain(STOPPED)
  }
})

test('the text that a tool replaced or deleted never reaches the model', () => {
  const change = { path: 'diary.md', isVault: true, previousContent: 'Secret', contentAfter: '' }
  const deleted = tool('t1', { result: undefined, summary: 'Gone', structuredPaths: [change] })
  expect(
    JSON.stringify(
      formatReplayMessages([say('assistant', '', [deleted])]).map(({ content }) => content),
    ),
  ).not.toContain('Secret')
})
