import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatStreamEvent } from '@/foundation/records/chat-records'
import { chatOf, message, testScreen } from '../state/test-core'
import { followChatStream } from './chat-stream'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const showText = () => vi.advanceTimersByTime(50)

/** A chat c1 on screen whose reply a1 is being written, and a chat c2 elsewhere. */
function replyingScreen() {
  const reply = message('a1')
  const chat = chatOf('c1', [message('u1', { content: 'Hi' }), reply])
  const other = chatOf('c2', [message('a2')])
  const screen = testScreen([chat, other])
  const { core, running } = screen
  const errors = { showChatError: vi.fn(), clearChatError: vi.fn() }
  followChatStream(core, errors)
  running.add('c1')

  const ids = { sessionId: 'c1', messageId: 'a1' }
  return {
    ...screen,
    chat,
    reply,
    errors,
    tell: (event: Partial<ChatStreamEvent> & Pick<ChatStreamEvent, 'type'>) =>
      screen.tell({ ...ids, ...event } as ChatStreamEvent),
    /** As the client does: first into its own row, then to the screens. */
    write(delta: string) {
      reply.content += delta
      screen.tell({ ...ids, type: 'delta', delta })
    },
    text: () =>
      core.store
        .get()
        .openChat?.messages.map(({ content }) => content)
        .slice(1),
  }
}

test('text that comes in quick pieces is shown once, in its order, with one change', () => {
  const { core, write, text } = replyingScreen()
  const onChange = vi.fn()
  for (const piece of ['One', ' two', ' three']) write(piece)
  expect(text()).toEqual([''])
  core.store.subscribe(onChange)
  showText()
  expect(text()).toEqual(['One two three'])
  expect(onChange).toHaveBeenCalledOnce()
})

test('a reply that ends before its last words are shown is whole, and the chat is idle for good', () => {
  const { core, write, tell, reply, running, text } = replyingScreen()
  for (const piece of ['One', ' two']) write(piece)
  expect(core.store.get().streamingBySession).toEqual({ c1: 'a1' })
  Object.assign(reply, { turnOutcome: 'complete', consumedCredits: 2 })
  running.delete('c1')
  tell({ type: 'done' })
  showText()
  tell({ type: 'delta', delta: '' })
  showText()
  expect(text()).toEqual(['One two'])
  expect(core.store.get()).toMatchObject({
    streamingBySession: {},
    openChat: { messages: [{}, { turnOutcome: 'complete', consumedCredits: 2 }] },
  })
})

test.each<[string, Partial<ChatStreamEvent> & Pick<ChatStreamEvent, 'type'>, string[]]>([
  ['a correction', { type: 'content-snapshot', content: 'Better' }, ['Better!']],
  [
    'the next message',
    {
      type: 'assistant-chunk',
      messageId: 'a2',
      previousMessageId: 'a1',
      chunkIndex: 1,
      content: 'Better',
    },
    ['Better', '!'],
  ],
])('%s does not overtake the text before it', (_, event, texts) => {
  const { write, tell, text } = replyingScreen()
  write('Wrong')
  tell(event)
  tell({ type: 'delta', delta: '!', messageId: event.messageId ?? 'a1' })
  showText()
  expect(text()).toEqual(texts)
})

test('a chat that is taken over with its text on the way does not say it twice', () => {
  const { core, chat, write, text } = replyingScreen()
  write('One')
  core.takeOver(chat)
  write(' two')
  expect(text()).toEqual(['One'])
  showText()
  expect(text()).toEqual(['One two'])
})

test('what happens in other chats is marked until they are opened, unless the user stopped them', () => {
  const { core, tell, running, errors } = replyingScreen()
  const attention = () => core.store.get().attention
  const elsewhere = { sessionId: 'c2', messageId: 'a2' }
  running.add('c2')
  tell({ ...elsewhere, type: 'delta', delta: 'x' })
  expect(core.store.get().streamingBySession).toEqual({ c2: 'a2' })
  tell({ ...elsewhere, type: 'stopped' })
  expect(attention()).toEqual({})
  tell({ ...elsewhere, type: 'error', error: 'Oh', streamErrorCode: 'network' })
  expect(attention()).toEqual({ c2: 'error' })
  expect(errors.showChatError).toHaveBeenCalledWith(
    'c2',
    'stream-error',
    expect.objectContaining({ messageId: 'a2', error: 'Oh', code: 'network' }),
  )
  tell({ ...elsewhere, type: 'done' })
  tell({ type: 'done' })
  expect(attention()).toEqual({ c2: 'done' })
})
