import { beforeEach, expect, it, vi } from 'vitest'
import type { ChatMessage, ChatSession, ToolExecution } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import { newChatSession } from '../sessions/new-session'
import { type MemoryPressureMembers, memoryPressureMembers } from './memory-pressure'

const time = '2026-01-01T00:00:00Z'
const message = (fields: Partial<ChatMessage> = {}): ChatMessage => ({
  id: 'm',
  role: 'user',
  content: 'text',
  createdAt: time,
  ...fields,
})
const photo = { mimeType: 'image/jpeg', base64: 'AAAA' }

function chat(id: string, fields: Partial<ChatSession> = {}): ChatSession {
  const messages = [message({ images: [{ ...photo, ref: 'r' }] })]
  return newChatSession({
    id,
    cloudChat: id.startsWith('c'),
    serverUpdatedAt: time,
    messages,
    ...fields,
  })
}

let client: ReturnType<typeof makeClient>
let memory: MemoryPressureMembers

function makeClient(...chats: ChatSession[]) {
  return {
    cloudWorkspaceMirror: {
      clearSession: () => {},
    } as unknown as MobileClient['cloudWorkspaceMirror'],
    _activeTurnSessionIds: new Set<string>(),
    _cloudTranscriptLru: [] as string[],
    _focusedCloudSessionId: null as string | null,
    _localTranscriptLru: [] as string[],
    _persistSessions: vi.fn(() => true),
    _sessions: new Map(chats.map((session) => [session.id, session])),
  }
}

function hold(...chats: ChatSession[]): void {
  client = makeClient(...chats)
  memory = memoryPressureMembers(client)
}

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => undefined))

/** What became of each chat with a photo that the server has. */
function states(): Record<string, string> {
  return Object.fromEntries(
    [...client._sessions.values()].map(({ id, messages }) => {
      if (messages.length === 0) return [id, 'dropped']
      return [id, messages[0]?.images?.[0]?.base64 ? 'whole' : 'slim']
    }),
  )
}

it('keeps the chats used last, and those that are busy', () => {
  const turn = { turnId: 't', streamId: 's', assistantMessageId: 'a', lastSeq: 0 }
  hold(...['l1', 'l2', 'l3', 'l4', 'l5'].map((id) => chat(id)), chat('busy'))
  client._sessions.set('c0', chat('c0', { activeCloudTurn: turn }))
  for (const id of ['c1', 'c2', 'c3', 'c4', 'c5', 'c6']) client._sessions.set(id, chat(id))
  client._activeTurnSessionIds.add('busy')
  client._localTranscriptLru = ['l1', 'l2', 'l3', 'l4']
  client._cloudTranscriptLru = ['c2', 'c3', 'c4', 'c5', 'c6']
  client._focusedCloudSessionId = 'c1'
  memory.releaseMemoryPressure('module-switch')
  expect(states()).toEqual({
    ...{ busy: 'whole', l1: 'slim', l2: 'slim', l3: 'whole', l4: 'whole', l5: 'slim' },
    ...{ c0: 'whole', c1: 'whole', c2: 'dropped', c3: 'slim', c4: 'slim', c5: 'slim', c6: 'slim' },
  })
  expect(client._sessions.get('c2')?.serverUpdatedAt).toBeUndefined()
  expect(client._cloudTranscriptLru).toEqual(['c3', 'c4', 'c5', 'c6'])
  expect(client._persistSessions).toHaveBeenCalledTimes(1)

  memory.releaseMemoryPressure('module-switch')
  expect(client._persistSessions).toHaveBeenCalledTimes(1)

  memory.releaseMemoryPressure('manual')
  expect(states()).toMatchObject({ c0: 'whole', c1: 'dropped', c3: 'dropped', c6: 'dropped' })
})

it('remembers what was said last in a dropped chat, unless the server knows better', () => {
  const messages = [message({ content: '**Good** night' })]
  hold(
    chat('c1', { messages, serverLastMessageAt: time }),
    chat('c2', { messages, serverLastMessageAt: '2026-01-02T00:00:00Z' }),
  )
  memory.releaseMemoryPressure('manual')
  expect(client._sessions.get('c1')?.lastWords).toEqual({ text: 'Good night', at: time })
  expect(client._sessions.get('c2')?.lastWords).toBeUndefined()
})

it('gives older cloud chats the room that a huge one would take', () => {
  const long = (length: number) => ({ messages: [message({ content: 'x'.repeat(length) })] })
  hold(chat('busy', long(1_000_000)), chat('c1'), chat('c2', long(1_500_000)))
  client._sessions.set('c3', chat('c3', long(2_100_000)))
  client._activeTurnSessionIds.add('busy')
  client._cloudTranscriptLru = ['c1', 'c2', 'c3']
  memory.releaseMemoryPressure('boot')
  expect(states()).toMatchObject({ c1: 'slim', c2: 'slim', c3: 'dropped' })
})

it('never drops what exists nowhere else', () => {
  const unsent = message({ id: 'unsent', clientDelivery: 'failed', images: [photo] })
  const own = message({ content: 'x'.repeat(60_000), images: [photo, { ...photo, url: 'u' }] })
  hold(chat('local', { messages: [own] }), chat('c', { messages: [message(), unsent] }))
  memory.releaseMemoryPressure('boot')
  expect(client._sessions.get('c')?.messages).toEqual([unsent])
  expect(client._sessions.get('local')?.messages).toEqual([
    { ...own, images: [photo, { ...photo, url: 'u', base64: '' }] },
  ])
  memory.releaseMemoryPressure('boot')
  expect(client._persistSessions).toHaveBeenCalledTimes(1)
})

it('shortens a message without touching the one it is given', () => {
  const tool: ToolExecution = {
    id: 't',
    toolName: 'workspace.write',
    status: 'success',
    arguments: 'a'.repeat(2_001),
    result: 'r'.repeat(401),
    structuredPaths: [{ path: 'p', isVault: true, contentAfter: 'f'.repeat(201) }],
  }
  const given = message({
    content: 'x'.repeat(50_001),
    toolExecutions: [tool],
    toolCalls: [1],
    turnContext: 'c'.repeat(2_001),
  })
  const before = structuredClone(given)
  const slim = memory._slimMessagePayload(given, { cloudChat: true })
  expect(given).toEqual(before)
  expect(slim).toEqual({
    ...message({ content: `${'x'.repeat(50_000)}…` }),
    toolExecutions: [
      {
        ...tool,
        arguments: `${'a'.repeat(2_000)}…`,
        result: `${'r'.repeat(400)}…`,
        structuredPaths: [{ path: 'p', isVault: true, contentAfter: `${'f'.repeat(200)}…` }],
      },
    ],
  })
  expect(memory._slimMessagePayload(slim, { cloudChat: true })).toBe(slim)
  const short = message({ content: 'x'.repeat(50_000) })
  expect(memory._slimMessagePayload(short, { cloudChat: true })).toBe(short)

  const args = { path: 'p' } as unknown as string
  const fromServer = message({
    toolExecutions: [{ id: 't', toolName: 'x', status: 'success', arguments: args }],
  })
  expect(memory._slimMessagePayload(fromServer, { cloudChat: true })).toBe(fromServer)
})

it('releases when the seventh cloud chat is opened', () => {
  hold(...['c1', 'c2', 'c3', 'c4', 'c5', 'c6', 'c7'].map((id) => chat(id)))
  for (const id of ['c1', 'c2', 'c3', 'c4', 'c5', 'c6', 'c1', ' ']) {
    memory._touchCloudTranscriptLru(id)
  }
  expect(client._persistSessions).not.toHaveBeenCalled()
  memory._touchCloudTranscriptLru('c7')
  expect(client._cloudTranscriptLru).toEqual(['c5', 'c6', 'c1', 'c7'])
})

it('begins with the cloud chats changed last', () => {
  const days = [5, 3, 6, 1, 4, 2]
  hold(...days.map((day) => chat(`c${day}`, { updatedAt: `2026-01-0${day}T00:00:00Z` })))
  client._sessions.set('c7', chat('c7', { updatedAt: '2026-01-07T00:00:00Z', messages: [] }))
  memory._resetTranscriptLrus()
  expect(client._cloudTranscriptLru).toEqual(['c3', 'c4', 'c5', 'c6'])
})
