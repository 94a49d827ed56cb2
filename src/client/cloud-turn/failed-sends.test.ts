import { expect, test, vi } from 'vitest'
import { openFreeChat } from '../chat-actions/free-chat'
import { newChatSession } from '../chats/new-session'
import { openTestOwners } from '../test-owners'
import type { SendChat } from '../turns/send-chat'
import { failedSendMembers } from './failed-sends'

async function hold() {
  const failed = { id: 'f', role: 'user', content: 'Hi', createdAt: '', clientDelivery: 'failed' }
  const chat = newChatSession({ id: 'chat', cloudChat: true, messages: [failed as never] })
  const owners = await openTestOwners(chat)
  const sendChat = vi.fn<SendChat>(async () => ({}) as never)
  const stops = { stop: vi.fn(async () => {}) }
  const freeChat = openFreeChat({ ...owners, answerNext: vi.fn() })
  const members = failedSendMembers({ ...owners, stops, freeChat, sendChat })
  const resend = () => members.resendFailedSend('chat', 'f')
  return { ...owners, ...members, chat, sendChat, resend }
}

test('a message is sent again once, however often the user taps', async () => {
  const { sendChat, resend } = await hold()
  await Promise.all([resend(), resend()])
  expect(sendChat).toHaveBeenCalledOnce()
})

test('a message that is refused again stays where it was', async () => {
  const { chat, sendChat, resend } = await hold()
  chat.messages = [...chat.messages, { id: 'r', role: 'user', content: 'Later', createdAt: '' }]
  sendChat.mockRejectedValue(new Error('Too many images'))
  await expect(resend()).rejects.toThrow('Too many images')
  expect(chat.messages).toMatchObject([{ id: 'f', clientDelivery: 'failed' }, { id: 'r' }])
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

test('a message that the user stops while the server is asked stays to be sent again', async () => {
  const { chat, sync, turns, sendChat, resend } = await hold()
  sync.refresh.mockImplementation(async () => {
    turns.stopRequests.notify('chat')
    return 'ok'
  })
  await expect(resend()).rejects.toMatchObject({ name: 'CloudChatCancelledError' })
  expect(chat.messages).toMatchObject([{ id: 'f', clientDelivery: 'failed' }])
  expect(sendChat).not.toHaveBeenCalled()
})

test('words that a killed app was sending stand in their chat once, or are given back', async () => {
  const { chat, chats, takeUnsent } = await hold()
  const sentAt = new Date().toISOString()
  chats.add(newChatSession({ id: 'local' }))
  const words = { text: 'Hi', sentAt, afterId: 'f' }
  expect(await takeUnsent(words)).toBe(false)
  expect(await takeUnsent({ ...words, sessionId: 'local' })).toBe(false)

  // The user has said the same before.
  for (let start = 0; start < 2; start++) {
    expect(await takeUnsent({ ...words, sessionId: 'chat' })).toBe(true)
    expect(chat.messages).toMatchObject([{ id: 'f' }, { content: 'Hi', clientDelivery: 'failed' }])
  }
})

test('an edit that a killed app was sending is in its chat, or given back, but not sent elsewhere', async () => {
  const { chat, sync, takeUnsent } = await hold()
  const old = { id: 'u', role: 'user', content: 'Hi', createdAt: '' } as const
  const words = { text: 'Hi', sentAt: new Date().toISOString(), sessionId: 'chat', editedId: 'u' }
  const before = [old, { ...old, id: 'says the same' }]
  chat.messages = before
  expect(await takeUnsent(words)).toBe(false)
  expect(chat.messages).toEqual(before)

  sync.refresh.mockImplementationOnce(async () => {
    chat.messages = [{ ...old, id: 'new' }]
    return 'ok'
  })
  expect(await takeUnsent(words)).toBe(true)
  expect(chat.messages).toMatchObject([{ id: 'new' }])
})
