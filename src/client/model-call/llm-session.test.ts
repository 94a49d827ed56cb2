import { expect, test } from 'vitest'
import { answerFetch } from '@/api/http/fetch.stub'
import { newChatSession } from '../chats/new-session'
import { openTestOwners } from '../test-owners'
import { LlmSessions } from './llm-session'

test('a chat gets one record on the server, however many ask for it', async () => {
  const { account, chats } = await openTestOwners(newChatSession({ id: 'chat' }))
  const sessions = new LlmSessions(account, chats)
  const requests = answerFetch([500, 'Busy'], [200, { id: 'llm-1' }])
  expect(await sessions.ensure('chat')).toBeUndefined()
  expect(await Promise.all([sessions.ensure('chat'), sessions.ensure('chat')])).toEqual([
    'llm-1',
    'llm-1',
  ])
  expect(await sessions.ensure('chat')).toBe('llm-1')
  expect(requests).toHaveLength(2)
})
