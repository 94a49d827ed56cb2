import { expect, test } from 'vitest'
import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import { formatReplayMessages } from './replay-format'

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
    '',
  ])
})
