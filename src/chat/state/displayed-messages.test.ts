import { expect, test } from 'vitest'
import type { SessionDetail } from '@/client/chats/session-records'
import type { ChatInteraction, ChatMessage } from '@/foundation/records/chat-records'
import { normalizeChatSettings } from '@/foundation/records/client-settings'
import { displayMessages, streamingAssistantId } from './displayed-messages'

const settings = normalizeChatSettings()

const message = (id: string, minute: number, change: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: id.startsWith('u') ? 'user' : 'assistant',
  content: id,
  createdAt: `2026-01-01T00:0${minute}:00.000Z`,
  ...change,
})

const chat = (messages: ChatMessage[], change: Partial<SessionDetail> = {}) =>
  ({ id: 'c1', messages, cloudChat: false, ...change }) as SessionDetail

const idsOf = (messages: ChatMessage[]) => messages.map(({ id }) => id)

test('the running reply is the one named, else the last that has not ended', () => {
  const messages = [
    message('a1', 1),
    message('a2', 2),
    message('a3', 3, { turnOutcome: 'complete' }),
  ]
  const running = (replyId?: string) => ({ phase: 'running', replyId }) as const
  expect(streamingAssistantId(chat(messages), running('a1'))).toBe('a1')
  expect(streamingAssistantId(chat(messages), running())).toBe('a2')
  expect(streamingAssistantId(chat(messages), running('former-id'))).toBe('a2')
  expect(streamingAssistantId(chat(messages), undefined)).toBeUndefined()
})

test('finished replies that say nothing are left out, running ones stay', () => {
  const turnOutcome = 'complete' as const
  const reaction = { id: 't', toolName: 'message.react', status: 'success' as const }
  const messages = [
    message('u1', 0, { content: '' }),
    message('a1', 1, { content: '<think>Hm</think>', turnOutcome }),
    message('a2', 2, { content: '', turnOutcome, toolExecutions: [reaction] }),
    message('a3', 3, { content: '', turnOutcome, interactions: [{} as ChatInteraction] }),
    message('a4', 4, { content: '' }),
  ]
  expect(idsOf(displayMessages(chat(messages), settings, 'a4'))).toEqual(['u1', 'a2', 'a3', 'a4'])
  const cloud = chat(messages, { cloudChat: true })
  expect(idsOf(displayMessages(cloud, settings, 'a4'))).toEqual(['u1', 'a3', 'a4'])
})

test('while a reply streams, the list is what a new look at the chat would give', () => {
  const written = [message('u1', 1), message('a1', 2), message('u2', 3)]
  const withReply = (change: Partial<ChatMessage>) =>
    chat(written.map((row) => (row.id === 'a1' ? { ...row, ...change } : row)))
  const ended = withReply({ content: '', turnOutcome: 'stopped' })
  const steps: [SessionDetail, string | undefined][] = [
    [withReply({ content: '' }), 'a1'],
    [withReply({ content: 'Al' }), 'a1'],
    [withReply({ content: 'All' }), 'a1'],
    [ended, 'a1'],
    [ended, undefined],
    [chat(written.slice(0, 2)), undefined],
  ]
  const inSequence = steps.map(([next, id]) => displayMessages(next, settings, id))
  const afresh = steps.map(([next, id]) => {
    displayMessages(chat([]), settings, undefined)
    return displayMessages(next, settings, id)
  })
  expect(inSequence).toEqual(afresh)
})
