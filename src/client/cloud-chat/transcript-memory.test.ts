import { expect, it, vi } from 'vitest'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { newChatSession } from '../chats/new-session'
import { openTestOwners, type TestOwners } from '../test-owners'
import type { TranscriptMemory } from './transcript-memory'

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

let owners: TestOwners
let memory: TranscriptMemory

async function hold(...chats: ChatSession[]): Promise<void> {
  owners = await openTestOwners(...chats)
  memory = owners.memory
  owners.files.clearSession.mockClear()
}

const use = (...ids: string[]) => {
  for (const id of ids) memory.recordUse(owners.chats.require(id))
}

/** What became of each chat with a photo that the server has. */
function states(): Record<string, string> {
  return Object.fromEntries(
    owners.chats.all().map(({ id, messages }) => {
      if (messages.length === 0) return [id, 'dropped']
      return [id, messages[0]?.images?.[0]?.base64 ? 'whole' : 'slim']
    }),
  )
}

it('keeps the chats used last, and those that are busy', async () => {
  const turn = { turnId: 't', streamId: 's', assistantMessageId: 'a', lastSeq: 0 }
  const ids = ['l1', 'l2', 'l3', 'l4', 'l5', 'busy', 'c1', 'c2', 'c3', 'c4', 'c5', 'c6']
  await hold(chat('c0', { activeCloudTurn: turn }), ...ids.map((id) => chat(id)))
  const save = vi.spyOn(owners.chats, 'save')
  owners.turns.beginLocal('busy', 's')
  use('l1', 'l2', 'l3', 'l4', 'c2', 'c3', 'c4', 'c5', 'c6')
  memory.focusedId = 'c1'
  memory.release('module-switch')
  expect(states()).toEqual({
    ...{ busy: 'whole', l1: 'slim', l2: 'slim', l3: 'whole', l4: 'whole', l5: 'slim' },
    ...{ c0: 'whole', c1: 'whole', c2: 'dropped', c3: 'slim', c4: 'slim', c5: 'slim', c6: 'slim' },
  })
  expect(owners.chats.get('c2')?.serverUpdatedAt).toBeUndefined()
  expect(save).toHaveBeenCalledTimes(1)

  memory.release('module-switch')
  expect(save).toHaveBeenCalledTimes(1)

  memory.release('manual')
  expect(states()).toMatchObject({ c0: 'whole', c1: 'dropped', c3: 'dropped', c6: 'dropped' })
})

it('remembers what was said last in a dropped chat, unless the server knows better', async () => {
  const messages = [message({ content: '**Good** night' })]
  const unsent = message({ id: 'unsent', content: 'Wait', clientDelivery: 'failed' })
  await hold(
    chat('c1', { messages: [...messages, unsent], serverLastMessageAt: time }),
    chat('c2', { messages, serverLastMessageAt: '2026-01-02T00:00:00Z' }),
  )
  memory.release('manual')
  expect(owners.chats.get('c1')?.lastWords).toEqual({ text: 'Good night', at: time })
  expect(owners.chats.get('c2')?.lastWords).toBeUndefined()
})

it('gives older cloud chats the room that a huge one would take', async () => {
  const long = (length: number) => ({ messages: [message({ content: 'x'.repeat(length) })] })
  const [c2, c3] = [chat('c2', long(1_500_000)), chat('c3', long(2_100_000))]
  await hold(chat('busy', long(1_000_000)), chat('c1'), c2, c3)
  owners.turns.beginLocal('busy', 's')
  use('c1', 'c2', 'c3')
  memory.release('boot')
  expect(states()).toMatchObject({ c1: 'slim', c2: 'slim', c3: 'dropped' })
})

it('never drops what exists nowhere else', async () => {
  const unsent = message({ id: 'unsent', clientDelivery: 'failed', images: [photo] })
  const own = message({ content: 'x'.repeat(60_000), images: [photo, { ...photo, url: 'u' }] })
  await hold(chat('local', { messages: [own] }), chat('c', { messages: [message(), unsent] }))
  const save = vi.spyOn(owners.chats, 'save')
  memory.release('boot')
  expect(owners.chats.get('c')?.messages).toEqual([unsent])
  expect(owners.chats.get('local')?.messages).toEqual([
    { ...own, images: [photo, { ...photo, url: 'u', base64: '' }] },
  ])
  memory.release('boot')
  expect(save).toHaveBeenCalledTimes(1)
})

it('releases when the seventh cloud chat is opened', async () => {
  const ids = ['c1', 'c2', 'c3', 'c4', 'c5', 'c6', 'c7']
  await hold(...ids.map((id) => chat(id)))
  use('c1', 'c2', 'c3', 'c4', 'c5', 'c6', 'c1')
  expect(owners.files.clearSession).not.toHaveBeenCalled()
  use('c7')
  expect(owners.files.clearSession.mock.calls).toEqual([['c2'], ['c3'], ['c4']])
})

it('begins with the cloud chats changed last', async () => {
  const days = [5, 3, 6, 1, 4, 2]
  const chats = days.map((day) => chat(`c${day}`, { updatedAt: `2026-01-0${day}T00:00:00Z` }))
  await hold(...chats, chat('c7', { updatedAt: '2026-01-07T00:00:00Z', messages: [] }))
  memory.restart()
  expect(owners.files.clearSession.mock.calls).toEqual([['c1'], ['c2']])
})
