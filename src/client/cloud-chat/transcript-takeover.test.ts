import { expect, test } from 'vitest'
import type { CloudTranscriptLoad } from '@/api/chat/cloud-transcript'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { takeMessages, takeSessionFields } from './transcript-takeover'

const message = (id: string, content: string) => ({ id, role: 'assistant' as const, content })

/** The stream has brought 9 events: one message that has ended, and the next one. */
function streamingChat(): ChatSession {
  const chunk = { createdAt: '', logicalTurnId: 'turn' }
  return {
    messages: [
      { ...message('a', 'First, complete'), ...chunk, turnOutcome: 'complete' },
      { ...message('b', 'Second'), ...chunk },
    ],
    activeCloudTurn: { turnId: 'turn', streamId: 's', assistantMessageId: 'b', lastSeq: 9 },
  } as ChatSession
}

function answerAfter(lastEventSeq: number, ...messages: ReturnType<typeof message>[]) {
  const activeTurn = { turnId: 'turn', assistantMessageId: messages.at(-1)?.id, lastEventSeq }
  return { detail: { id: 'chat', messages, activeTurn } } as CloudTranscriptLoad
}

test.each([
  ['older than the stream', answerAfter(5, message('a', 'First')), ['First, complete', 'Second']],
  [
    'newer',
    answerAfter(12, message('a', 'First'), message('b', '2nd, more')),
    ['First', '2nd, more'],
  ],
])('an answer %s meets a reply in two messages', (_, load, expected) => {
  const session = streamingChat()
  takeMessages(session, load)
  expect(session.messages.map(({ content }) => content)).toEqual(expected)
})

test('what the server has of a message kept from the stream is asked for again', () => {
  const window = { rowFormat: 2, firstOrdinal: 1, hasOlder: false } as const
  const cursorAt = (revision: number) => ({ ...window, revision })
  const revisionAfter = (lastEventSeq: number) => {
    const session = { ...streamingChat(), cloudTranscript: cursorAt(3) }
    const load = answerAfter(lastEventSeq, message('a', 'First'))
    takeMessages(session, { ...load, cursor: cursorAt(7) })
    return session.cloudTranscript?.revision
  }
  expect([revisionAfter(5), revisionAfter(12)]).toEqual([3, 7])
})

test('changes take away a reply that the server never heard of, but no unsent message', () => {
  const session = {
    messages: [
      { ...message('a', 'Hello'), ordinal: 1 },
      { id: 'b', role: 'user', content: 'Unsent', clientDelivery: 'failed' },
      message('c', ''),
    ],
  } as ChatSession
  const detail = { id: 'chat', messages: [] }
  takeMessages(session, { detail, delta: { upserts: [], deletes: [] } })
  expect(session.messages.map(({ id }) => id)).toEqual(['a', 'b'])
})

test('a message that the server has taken is not offered to be sent again', () => {
  const createdAt = '2026-01-01T10:00:00.000Z'
  const question = { id: 'a', role: 'user' as const, content: 'Go on', createdAt, ordinal: 1 }
  const failed = { ...question, id: 'local', ordinal: undefined, clientDelivery: 'failed' as const }
  const idsAfter = (...onServer: string[]) => {
    const session = { messages: [question, failed] } as ChatSession
    const messages = onServer.map((id, index) => ({ ...question, id, ordinal: index + 1 }))
    takeMessages(session, { detail: { id: 'chat', messages } })
    return session.messages.map(({ id }) => id)
  }
  expect(idsAfter('a', 'b')).toEqual(['a', 'b'])
  // The same words, sent and answered before.
  expect(idsAfter('a')).toEqual(['a', 'local'])
})

test.each([
  ['stands before what the server has not got', ['', 'sending'], 'online:mine'],
  ['gives way once a later message has arrived', ['failed', ''], 'online:theirs'],
])('the model that the user has picked %s', (_, deliveries, modelId) => {
  const messages = deliveries.map((clientDelivery) => ({ role: 'user', clientDelivery }))
  const session = { modelId: 'online:mine', messages } as ChatSession
  takeSessionFields(session, { id: 'chat', modelId: 'online:theirs', messages: [] } as never)
  expect(session.modelId).toBe(modelId)
})

test('a message that says nothing new stays the same record, so that its row is not drawn again', () => {
  const session = { messages: [] as ChatMessage[] } as ChatSession
  const load = { detail: { id: 'chat', messages: [{ ...message('a', 'Hello'), createdAt: '' }] } }
  takeMessages(session, load)
  const [before] = session.messages
  takeMessages(session, load)
  expect(session.messages[0]).toBe(before)
})
