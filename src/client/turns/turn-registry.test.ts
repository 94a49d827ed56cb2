import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AskUserStore } from '@/engine/ask-user-store'
import { PermissionStore } from '@/engine/permission-store'
import type { ChatMessage, ChatSession, ChatStreamEvent } from '@/foundation/records/chat-records'
import { Listeners } from '@/foundation/state/listeners'
import { type LocalTurnToken, turnRegistryMembers } from './turn-registry'

let client: Parameters<typeof turnRegistryMembers>[0]
let reply: ChatMessage
const events: ChatStreamEvent[] = []

beforeEach(() => {
  reply = { id: 'r1', role: 'assistant', content: 'Half', createdAt: '' }
  client = {
    askUserStore: new AskUserStore(),
    permissionStore: new PermissionStore(),
    _activeTurnSessionIds: new Set(),
    _chatStreamListeners: new Listeners<ChatStreamEvent>(),
    _cloudTurnRecoverTimers: new Map(),
    _cloudTurnUnsubscribers: new Map([['cloud', () => {}]]),
    _localTurns: new Map(),
    _persistSessions: () => true,
    _sessions: new Map([['chat', { id: 'chat', messages: [reply] } as unknown as ChatSession]]),
    _stopCloudTurnSubscription: vi.fn(),
  } as unknown as typeof client
  events.length = 0
  client._chatStreamListeners.add((event) => events.push(event))
})

afterEach(() => vi.restoreAllMocks())

test('a chat runs one turn at a time, and an old turn cannot end its successor', () => {
  const registry = turnRegistryMembers(client)
  const first = registry._enterLocalTurn('chat', 's1') as LocalTurnToken
  expect(registry._enterLocalTurn('chat', 's2')).toBeNull()
  expect(registry._leaveLocalTurn(first)).toBe(true)

  const second = registry._enterLocalTurn('chat', 's2')
  expect(registry._leaveLocalTurn(first)).toBe(false)
  expect(registry._localTurnOf('chat')).toBe(second)
  expect(registry.isSessionTurnActive('chat')).toBe(true)
})

test('a turn that is cut off leaves an ended reply without running tools, told once', () => {
  const registry = turnRegistryMembers(client)
  const turn = registry._enterLocalTurn('chat', 's1') as LocalTurnToken
  reply.toolExecutions = [{ id: 't1', toolName: 'ask.user', status: 'running' }]
  expect(registry._cutOffLocalTurn('chat', 'interrupted', 'The app was left.')).toBe(true)

  expect(turn.abort.signal.aborted).toBe(true)
  expect(registry._leaveLocalTurn(turn)).toBe(false)
  expect(reply).toMatchObject({
    turnOutcome: 'interrupted',
    finishTime: expect.any(String),
    toolExecutions: [{ status: 'error', error: 'The app was left.' }],
  })
  expect(client._sessions.get('chat')?.updatedAt).toBe(reply.finishTime)
  expect(registry._cutOffLocalTurn('chat', 'interrupted')).toBe(false)
  expect(events).toEqual([{ type: 'stopped', sessionId: 'chat', messageId: 'r1' }])
})

test('leaving an account ends its turns and answers its questions before all is written', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const registry = turnRegistryMembers(client)
  registry._enterLocalTurn('chat', 's1')
  registry._enterCloudTurn('cloud')
  const permission = client.permissionStore.requestPermission('chat', 'write', 'a.md', true)
  const question = client.askUserStore.requestAnswers('chat', [])
  const found: unknown[] = []
  client._finishWriting = async () => {
    found.push(await permission, reply.turnOutcome, registry.isSessionTurnActive('cloud'))
  }
  client._chatStreamListeners.add(() => {
    throw new Error('faulty screen')
  })

  await registry._endAccountWork()
  expect(found).toEqual(['deny', 'stopped', false])
  expect(await question.promise).toMatchObject({ cancelled: true })
  expect(client._stopCloudTurnSubscription).toHaveBeenCalledWith('cloud')
})
