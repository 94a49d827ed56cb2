import { expect, test, vi } from 'vitest'
import { newChatSession } from '../chats/new-session'
import { openTestOwners } from '../test-owners'
import type { SendChat } from '../turns/send-chat'
import { failedSendMembers } from './failed-sends'

async function hold() {
  const failed = { id: 'f', role: 'user', content: 'Hi', createdAt: '', clientDelivery: 'failed' }
  const chat = newChatSession({ id: 'chat', cloudChat: true, messages: [failed as never] })
  const owners = await openTestOwners(chat)
  const sendChat = vi.fn<SendChat>(async () => ({}) as never)
  const { resendFailedSend } = failedSendMembers({ ...owners, sendChat })
  return { ...owners, chat, sendChat, resend: () => resendFailedSend('chat', 'f') }
}

test('a message is sent again once, however often the user taps', async () => {
  const { sendChat, resend } = await hold()
  await Promise.all([resend(), resend()])
  expect(sendChat).toHaveBeenCalledOnce()
})

test('a message that the server has answered already is not sent, and nobody waits for a reply', async () => {
  const { chat, sync, events, sendChat, resend } = await hold()
  sync.refresh.mockImplementation(async () => {
    const message = { id: 'm', role: 'user', content: 'Hi', createdAt: '' } as const
    chat.messages = [message, { ...message, id: 'r', role: 'assistant', content: 'Hello' }]
    return 'ok'
  })
  expect((await resend()).session.messages).toHaveLength(2)
  expect(events).toMatchObject([{ type: 'done', messageId: 'r' }])
  expect(sendChat).not.toHaveBeenCalled()
})
