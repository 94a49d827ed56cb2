import { beforeEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '@/api/http/answered-fetch'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { turnControlMembers } from './turn-control'
import type { LocalTurnToken } from './turn-registry'

let client: Parameters<typeof turnControlMembers>[0]
let session: ChatSession
let isBusy: boolean
const control = () => turnControlMembers(client)

const reply = (fields: Partial<ChatMessage>): ChatMessage => ({
  id: 'r',
  role: 'assistant',
  content: '',
  createdAt: '',
  ...fields,
})

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue()
  isBusy = false
  session = { id: 'chat', messages: [] as ChatMessage[], cloudChat: false } as ChatSession
  client = {
    askUserStore: { cancelSession: vi.fn() },
    isSessionTurnActive: () => isBusy,
    sendChat: vi.fn(async () => 'sent'),
    _cloudSubmitAborts: new Map(),
    _emitCloudTurnSettled: vi.fn(),
    _getCloudAuth: () => TEST_AUTH,
    _hydrateSessions: async () => {},
    _leaveCloudTurn: vi.fn(),
    _localTurnOf: () => undefined,
    _refreshCloudSession: vi.fn(async () => 'ok'),
    _sessions: new Map([['chat', session]]),
    _stopCloudTurnSubscription: vi.fn(),
    _subscribeCloudTurn: vi.fn(),
    _toSessionDetail: (record: ChatSession) => record,
  } as unknown as typeof client
})

const go = () => control().continueChat({ sessionId: 'chat', assistantMessageId: 'r' })

test('a cloud reply goes on in its running turn, else as a new message where it was cut off', async () => {
  session.cloudChat = true
  session.messages = [reply({ turnOutcome: 'complete' })]
  await expect(go()).rejects.toThrow('No active cloud turn to resume.')
  session.messages.push(reply({ id: 'cut', content: 'Maximum tool execution turns (15) reached' }))
  await control().continueChat({ sessionId: 'chat', assistantMessageId: 'gone' })
  expect(client.sendChat).toHaveBeenCalledWith({ sessionId: 'chat', content: '继续' })

  const turn = { turnId: 't', streamId: 's', assistantMessageId: 'r2', lastSeq: 7 }
  session.activeCloudTurn = turn
  expect(await go()).toMatchObject({ streamId: 's', assistantMessageId: 'r2' })
  expect(client._subscribeCloudTurn).toHaveBeenCalledWith('chat', 't', 's', 'r2', 7)
})

const stop = (reason?: 'interrupted') => control().stopChat({ sessionId: 'chat', reason })

test('a local turn is told how to end, and its question is cancelled', async () => {
  const turn: LocalTurnToken = { sessionId: 'chat', streamId: 's', abort: new AbortController() }
  client._localTurnOf = () => turn
  expect(await stop('interrupted')).toBe(true)
  expect(turn).toMatchObject({ askedOutcome: 'interrupted', abort: { signal: { aborted: true } } })
  expect(client.askUserStore.cancelSession).toHaveBeenCalledWith('chat')
})

test('stopping a cloud chat ends what is there to end', async () => {
  session.cloudChat = true
  await stop()
  expect(client._emitCloudTurnSettled).toHaveBeenLastCalledWith('chat', 'done')

  isBusy = true
  const submission = new AbortController()
  client._cloudSubmitAborts.set('chat', submission)
  await stop()
  expect(submission.signal.aborted).toBe(true)

  client._cloudSubmitAborts.clear()
  await stop()
  expect(client._emitCloudTurnSettled).toHaveBeenLastCalledWith('chat', 'stopped')

  session.activeCloudTurn = { turnId: 't', streamId: 's', assistantMessageId: 'r', lastSeq: 0 }
  const requests = answerFetch([500, 'Busy'])
  await stop()
  expect(requests).toMatchObject([{ method: 'POST', path: '/api/chat/turns/t/cancel' }])
  expect(client._stopCloudTurnSubscription).toHaveBeenCalled()
  expect(client._refreshCloudSession).toHaveBeenCalledWith('chat')
})
