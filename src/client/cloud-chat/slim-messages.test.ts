import { expect, it } from 'vitest'
import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import { slimMessage } from './slim-messages'

const message = (fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id: 'm',
  role: 'user',
  content: 'text',
  createdAt: '2026-01-01T00:00:00Z',
  ...fields,
})

it('takes the bulk of a message, not its text, without touching the one it is given', () => {
  const tool: ToolExecution = {
    id: 't',
    toolName: 'workspace.write',
    status: 'success',
    arguments: 'a'.repeat(2_001),
    result: 'r'.repeat(401),
    structuredPaths: [{ path: 'p', isVault: true, contentAfter: 'f'.repeat(201) }],
  }
  const given = message({
    content: 'x'.repeat(100_000),
    toolExecutions: [tool],
    toolCalls: [1],
    turnContext: 'c'.repeat(2_001),
  })
  const before = structuredClone(given)
  const slim = slimMessage(given, true)
  expect(given).toEqual(before)
  expect(slim).toEqual({
    ...message({ content: given.content }),
    toolExecutions: [
      {
        ...tool,
        arguments: `${'a'.repeat(2_000)}…`,
        result: `${'r'.repeat(400)}…`,
        structuredPaths: [{ path: 'p', isVault: true, contentAfter: `${'f'.repeat(200)}…` }],
      },
    ],
  })
  expect(slimMessage(slim, true)).toBe(slim)

  const args = { path: 'p' } as unknown as string
  const fromServer = message({
    toolExecutions: [{ id: 't', toolName: 'x', status: 'success', arguments: args }],
  })
  expect(slimMessage(fromServer, true)).toBe(fromServer)
})
