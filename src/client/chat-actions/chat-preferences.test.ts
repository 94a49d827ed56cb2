import { afterEach, expect, test, vi } from 'vitest'
import { newChatSession } from '../chats/new-session'
import { openTestOwners } from '../test-owners'
import { chatPreferenceMembers } from './chat-preferences'

afterEach(() => vi.unstubAllGlobals())

test('a choice holds whatever the server answers to the one before', async () => {
  const chat = newChatSession({ cloudChat: true, serverSessionId: 'remote' })
  const owners = await openTestOwners(chat)
  const { setSessionChatPrefs } = chatPreferenceMembers({
    ...owners,
    llmSessions: { rename: vi.fn() },
    getAgentBootstrap: vi.fn(),
  })
  const answers: ((answer: Response) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise((answer) => answers.push(answer)))
  const choices = [
    setSessionChatPrefs(chat.id, { showReplyLinks: true }),
    setSessionChatPrefs(chat.id, { pairReorder: true }),
  ]
  await expect.poll(() => answers).toHaveLength(2)
  answers[0]!(Response.json({ id: 'remote', freeChatPairReorder: false }))
  answers[1]!(Response.json({}, { status: 503 }))
  await Promise.all(choices)
  expect(chat).toMatchObject({ showReplyLinks: true, freeChatPairReorder: true })
})
