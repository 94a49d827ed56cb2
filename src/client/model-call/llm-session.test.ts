import { expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '@/api/http/answered-fetch'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { newChatSession } from '../chats/new-session'
import { llmSessionMembers } from './llm-session'

test('a chat gets one record on the server, however many ask for it', async () => {
  setHost(createMemoryHost())
  vi.spyOn(console, 'warn').mockReturnValue()
  const client = llmSessionMembers({
    authState: { webUrl: TEST_AUTH.webUrl },
    _getAccountAuth: () => TEST_AUTH,
    _llmSessionInflight: new Map(),
    _persistSessions: () => true,
    _sessions: new Map([['chat', newChatSession({ id: 'chat' })]]),
  } as unknown as Parameters<typeof llmSessionMembers>[0])
  const requests = answerFetch([500, 'Busy'], [200, { id: 'llm-1' }])
  expect(await client._ensureLlmSession('chat')).toBeUndefined()
  expect(
    await Promise.all([client._ensureLlmSession('chat'), client._ensureLlmSession('chat')]),
  ).toEqual(['llm-1', 'llm-1'])
  expect(await client._ensureLlmSession('chat')).toBe('llm-1')
  expect(requests).toHaveLength(2)
})
