import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage, ChatStreamEvent } from '@/foundation/records/chat-records'
import { newChatSession } from '../chats/new-session'
import { openTestBook } from '../chats/test-book'
import { type LocalTurnToken, RunningTurns } from './running-turns'

const reply: ChatMessage = { id: 'r1', role: 'assistant', content: 'Half', createdAt: '' }
const events: ChatStreamEvent[] = []
let chats: Awaited<ReturnType<typeof openTestBook>>
let turns: RunningTurns

beforeEach(async () => {
  vi.spyOn(console, 'info').mockReturnValue()
  const toolExecutions = [{ id: 't1', toolName: 'ask.user', status: 'running' as const }]
  chats = await openTestBook(
    newChatSession({ id: 'chat', messages: [{ ...reply, toolExecutions }] }),
    newChatSession({ id: 'cloud', cloudChat: true }),
  )
  turns = new RunningTurns(chats)
  events.length = 0
  turns.onEvent((event) => events.push(event))
})

test('a chat runs one turn at a time, and an old turn cannot end its successor', () => {
  const first = turns.beginLocal('chat', 's1') as LocalTurnToken
  expect(turns.beginLocal('chat', 's2')).toBeNull()
  expect(turns.endLocal(first)).toBe(true)

  const second = turns.beginLocal('chat', 's2')
  expect(turns.endLocal(first)).toBe(false)
  expect(turns.localTurnOf('chat')).toBe(second)
  expect(turns.isRunning('chat')).toBe(true)
})

test('the store tells how far each reply is, and of no chat after its turn', () => {
  const turn = () => turns.store.get().runningTurns.cloud
  const tell = (event: Partial<ChatStreamEvent>) =>
    turns.tell({ sessionId: 'cloud', messageId: 'r1', ...event } as ChatStreamEvent)
  turns.enterCloud('cloud')
  expect(turn()).toEqual({ phase: 'running' })
  tell({ type: 'session-preparing' })
  tell({ type: 'turn-slot-wait' })
  // The server's list may tell of the turn once more.
  turns.enterCloud('cloud')
  expect(turn()).toEqual({ phase: 'waiting', replyId: 'r1' })
  tell({ type: 'response-started' })
  tell({ type: 'assistant-chunk', messageId: 'r2' })
  expect(turn()).toEqual({ phase: 'running', replyId: 'r2' })

  turns.leaveCloud('cloud')
  tell({ type: 'delta', delta: 'late' })
  expect(turn()).toBeUndefined()
  turns.beginLocal('chat', 's1', 'r1')
  expect(turns.store.get().runningTurns.chat).toMatchObject({ phase: 'continuing', replyId: 'r1' })
  chats.remove('chat')
  expect(turns.runningChats()).toEqual([])
})

test('a turn that is cut off amid its tools leaves a reply that can go on, told once', () => {
  const turn = turns.beginLocal('chat', 's1') as LocalTurnToken
  expect(turns.cutOffLocal('chat', 'interrupted', 'The app was left.')).toBe(true)
  expect(turn.abort.signal.aborted).toBe(true)
  expect(turns.endLocal(turn)).toBe(false)
  const chat = chats.require('chat')
  expect(chat.messages).toMatchObject([
    {
      turnOutcome: 'stopped',
      // It would count as stopped by the user.
      finishTime: undefined,
      toolExecutions: [{ status: 'error', error: 'The app was left.' }],
    },
  ])
  expect(turns.cutOffLocal('chat', 'interrupted')).toBe(false)
  expect(events).toEqual([{ type: 'stopped', sessionId: 'chat', messageId: 'r1' }])
})

test('leaving an account ends its turns, whatever the screens do', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  turns.onEvent(() => {
    throw new Error('a faulty screen')
  })
  turns.beginLocal('chat', 's1')
  turns.enterCloud('cloud')
  turns.endAll()
  expect(chats.require('chat').messages).toMatchObject([{ turnOutcome: 'stopped' }])
  expect(turns.runningChats()).toEqual([])
})

test('messages go out one after the other, and none waits for ever', async () => {
  vi.useFakeTimers()
  const begun: string[] = []
  const send = (text: string, answer: () => Promise<string>) =>
    turns.sendInOrder('cloud', () => {
      begun.push(text)
      return answer()
    })
  const first = send('first', () => new Promise((taken) => setTimeout(taken, 5_000, 'taken')))
  const refused = send('refused', () => Promise.reject(new Error('no')))
  void send('hangs', () => new Promise(() => {}))
  const last = send('last', async () => 'taken')
  await vi.advanceTimersByTimeAsync(4_000)
  expect(begun).toEqual(['first'])
  await Promise.all([
    expect(first).resolves.toBe('taken'),
    expect(refused).rejects.toThrow('no'),
    vi.advanceTimersByTimeAsync(2_000),
  ])
  expect(begun).toEqual(['first', 'refused', 'hangs'])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await last).toBe('taken')
  vi.useRealTimers()
})
