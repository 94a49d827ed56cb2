import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { writeReplies } from '@/engine/reply/reply-writing'
import type { ChatStreamEvent } from '@/foundation/records/chat-records'
import { openTurn } from '../state/chat-screen-state'
import { chatOf, message, testScreen } from '../state/test-core'
import { followChatStream } from './chat-stream'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())
const showText = () => vi.advanceTimersByTime(50)

/** A chat c1 on screen whose reply a1 is being written, and a chat c2 elsewhere. */
function replyingScreen() {
  const chat = chatOf('c1', [message('u1', { content: 'Hi' }), message('a1')])
  const other = chatOf('c2', [message('a2')])
  const screen = testScreen([chat, other])
  const { core, turns } = screen
  const errors = { showChatError: vi.fn(), clearChatError: vi.fn() }
  followChatStream(core, errors)
  turns.enterCloud('c1')

  return {
    ...screen,
    errors,
    /** As the client does: first into its own record, then to the screens. */
    tell(fields: Partial<ChatStreamEvent> & Pick<ChatStreamEvent, 'type'>) {
      const event = { sessionId: 'c1', messageId: 'a1', ...fields } as ChatStreamEvent
      if (event.sessionId === 'c1') chat.messages = writeReplies(chat.messages, event)
      turns.tell(event)
    },
    text: () =>
      core.store
        .get()
        .openChat?.messages.map(({ content }) => content)
        .slice(1),
  }
}

test('text that comes in quick pieces is shown once, with one change', () => {
  const { core, tell, text } = replyingScreen()
  const onChange = vi.fn()
  for (const delta of ['One', ' two', ' three']) tell({ type: 'delta', delta })
  expect(text()).toEqual([''])
  core.store.subscribe(onChange)
  showText()
  expect(text()).toEqual(['One two three'])
  expect(onChange).toHaveBeenCalledOnce()
})

test('a reply that ends before its last words are shown is whole', () => {
  const { core, tell, text } = replyingScreen()
  for (const delta of ['One', ' two']) tell({ type: 'delta', delta })
  tell({ type: 'done', consumedCredits: 2 })
  tell({ type: 'delta', delta: '' })
  showText()
  expect(text()).toEqual(['One two'])
  expect(core.store.get()).toMatchObject({
    openChat: { messages: [{}, { turnOutcome: 'complete', consumedCredits: 2 }] },
  })
})

test('a chat whose reply has ended is idle, though who asked for it still waits for something', () => {
  const { core, tell, turns } = replyingScreen()
  core.markAsked('c1', { phase: 'continuing' })
  turns.leaveCloud('c1')
  tell({ type: 'done' })
  expect(openTurn(core.store.get())).toBeUndefined()
})

test('what happens in other chats is marked until they are opened, unless the user stopped them', () => {
  const { core, tell, errors } = replyingScreen()
  const attention = () => core.store.get().attention
  const elsewhere = { sessionId: 'c2', messageId: 'a2' }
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
