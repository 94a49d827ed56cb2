import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { normalizeChatSettings } from '@/foundation/records/client-settings'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { type FreeChatMembers, freeChatMembers } from './free-chat'
import type { SendChatOptions } from './send-records'

let client: Parameters<typeof freeChatMembers>[0]
let chat: FreeChatMembers
let session: ChatSession
let freeChatDefault: boolean
let isBusy: boolean
/** Which messages new replies were started for. */
let repaid: (string[] | undefined)[]

beforeEach(() => {
  stubLocalStorage()
  vi.spyOn(console, 'warn').mockReturnValue()
  freeChatDefault = true
  isBusy = false
  repaid = []
  session = { id: 'chat', messages: [] as ChatMessage[], cloudChat: false } as ChatSession
  client = {
    isSessionTurnActive: () => isBusy,
    sendChat: async (_: object, options: SendChatOptions) => repaid.push(options.repayReplyToIds),
    stopChat: vi.fn(),
    _getCloudAuth: () => null,
    _hydrateSessions: async () => {},
    _loadChatSettings: () => normalizeChatSettings({ freeChatDefault }),
    _localTurnOf: () => isBusy,
    _notifySessionUpdated: vi.fn(),
    _pendingFreeChatRepay: new Set(),
    _persistSessions: () => true,
    _sessions: new Map([['chat', session]]),
    _toSessionDetail: (record: ChatSession) => record,
    _whenPersisted: async () => {},
  } as unknown as typeof client
  chat = freeChatMembers(client)
})

const user = (id: string): ChatMessage => ({ id, role: 'user', content: id, createdAt: '' })

test('a reply given up for a newer message is begun anew when its turn has ended', async () => {
  const reply = { ...user('r'), role: 'assistant', content: '<think>Hm' } as const
  session.messages = [user('a'), { ...reply, replyToMessageIds: ['a'] }, user('b')]
  isBusy = true
  expect(
    await chat.evaluateFreeChatInterrupt({
      sessionId: 'chat',
      newUserMessage: 'I meant tea, not coffee',
    }),
  ).toMatchObject({ action: 'interrupt', phase: 'thinking' })
  await chat.discardFreeChatInFlight({ sessionId: 'chat' })
  expect(client.stopChat).toHaveBeenCalledWith({ sessionId: 'chat', reason: 'interrupted' })

  isBusy = false
  Object.assign(session.messages[1] ?? {}, { turnOutcome: 'interrupted' })
  chat._maybeRepayFreeChatDebt('chat')
  await expect.poll(() => repaid).toEqual([['a']])
})

test('an answer can be asked for by hand', async () => {
  session.messages = [user('a'), user('b'), user('c')]
  await chat.repayFreeChat({ sessionId: 'chat', mergeAllDebt: true })
  await chat.repayFreeChat({ sessionId: 'chat', replyToMessageIds: ['c', 'gone'] })
  expect(repaid).toEqual([['a', 'b', 'c'], ['c']])
  await expect(
    chat.repayFreeChat({ sessionId: 'chat', replyToMessageIds: ['gone'] }),
  ).rejects.toThrow('No free-chat reply debt to repay.')
  isBusy = true
  await expect(chat.repayFreeChat({ sessionId: 'chat' })).rejects.toThrow('already in progress')
})

test('a message goes into a running chat only where free chat is on', async () => {
  const input = { sessionId: 'chat', content: ' Also ', modelId: 'm1' }
  freeChatDefault = false
  await expect(chat.insertFreeChatMessage(input)).rejects.toThrow('Free-chat mode is not enabled')
  expect(session.messages).toEqual([])

  freeChatDefault = true
  await expect(chat.insertFreeChatMessage({ ...input, content: ' ' })).rejects.toThrow(
    'A message is required.',
  )
  const detail = await chat.insertFreeChatMessage(input)
  expect(detail).toMatchObject({ freeChat: true, modelId: 'm1', messages: [{ content: ' Also ' }] })
  expect(client._notifySessionUpdated).toHaveBeenCalledWith(detail)
})
