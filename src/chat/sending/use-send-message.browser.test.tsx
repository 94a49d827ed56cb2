import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import type { SessionDetail } from '@/client/chats/session-records'
import { CloudChatCancelledError, CloudChatSendFailedError } from '@/client/cloud-turn/sending'
import type { MobileClient } from '@/client/mobile-client'
import type { SendChatResult } from '@/client/turns/send-chat'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type {
  AskUserRequest,
  ChatInteraction,
  ChatMessage,
} from '@/foundation/records/chat-records'
import { normalizeChatSettings } from '@/foundation/records/client-settings'
import { createStore } from '@/foundation/state/store'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { EMPTY_COMPOSER } from '@/talk/composer/composer-state'
import { type Draft, KeptWords } from '@/talk/composer/kept-words'
import type { Composer } from '@/talk/composer/use-composer'
import { NEW_CHAT_ID, openTurn, shownChat } from '../state/chat-screen-state'
import { chatOf, message, testScreen } from '../state/test-core'
import { followChatStream } from '../turns/chat-stream'
import { useMessageEditing } from './use-message-edit'
import { useSendGate } from './use-send-gate'
import { useSendMessage } from './use-send-message'

const image = { mimeType: 'image/jpeg', base64: 'AA==' }
const en = { preference: 'en', resolved: 'en' } as const

let alert: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  setHost(createMemoryHost())
  alert = vi.spyOn(window, 'alert').mockReturnValue()
  vi.spyOn(window, 'confirm').mockReturnValue(true)
  vi.spyOn(console, 'error').mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

interface Setting {
  chats?: SessionDetail[]
  members?: Partial<MobileClient>
  confirmSecretPaste?: () => Promise<boolean>
}

/** The first chat is open; "Hi" and a photo stand in the composer. */
async function setUp({ chats = [chatOf('c1', [])], members, confirmSecretPaste }: Setting) {
  const screen = testScreen(chats, {
    canUseCloudChat: () => true,
    isCloudChatSession: (id) => chats.find((chat) => chat.id === id)?.cloudChat === true,
    getChatMaxImages: () => 4,
    whenChatsSaved: async () => {},
    refreshCloudSession: async () => 'ok',
    chatSettings: createStore(normalizeChatSettings({ freeChatDefault: false })),
    sendChat: vi.fn(async ({ sessionId }) => answer(chats.find(({ id }) => id === sessionId)!)),
    ...members,
  })
  const store = createStore({ ...EMPTY_COMPOSER, draft: ' Hi ', images: [image] })
  const composer = {
    store,
    clear: () => store.set({ draft: '', images: [] }),
    modelForSend: () => ({ modelId: 'm1' }),
    checkVisionSupport: () => true,
    handleTooManyImagesError: () => false,
    showToast: vi.fn(),
  } as Partial<Composer> as Composer
  const account = crypto.randomUUID()
  const keptWords = new KeptWords('chat', account)
  keptWords.follow(store)
  // Once the words of the last run are read.
  await keptWords.returnLeftOver(async () => true)
  const { result, unmount } = await renderHook(
    () => {
      const confirm = confirmSecretPaste ?? (async () => true)
      const gate = useSendGate(screen.core, composer, keptWords, confirm)
      return {
        send: useSendMessage(screen.core, composer, keptWords, gate),
        editing: useMessageEditing(screen.core, composer, keptWords, gate),
      }
    },
    { wrapper: ({ children }) => <I18nProvider initialLocale={en}>{children}</I18nProvider> },
  )
  return {
    ...screen,
    ...result.current,
    unmount,
    composer,
    /** What stands in the composer after the page was killed. */
    async restart(isTaken: (text: string) => boolean) {
      keptWords.keepAtOnce()
      const next = new KeptWords('chat', account)
      const after = createStore<Draft<unknown>>({ draft: '', images: [] })
      next.follow(after)
      await next.returnLeftOver(async ({ text }) => isTaken(text))
      return after.get().draft
    },
    state: () => screen.core.store.get(),
    written: () => {
      const { draft, images } = store.get()
      return [draft.trim(), images.length]
    },
  }
}

const answer = (session: SessionDetail, assistantMessageId = 'a9'): SendChatResult => ({
  session,
  assistantMessageId,
  streamId: 's',
})

test('what is refused before sending stays as it is', async () => {
  const { send, client, written, composer } = await setUp({
    members: { getChatMaxImages: () => 0 },
  })
  await send()
  expect(composer.showToast).toHaveBeenCalledWith(expect.stringContaining('Up to 0 images'))

  const warned = await setUp({ confirmSecretPaste: async () => false })
  await warned.send()
  expect(await warned.send(Promise.resolve('and spoken'))).toBe(false)
  expect([written(), warned.written()]).toEqual([
    ['Hi', 1],
    ['Hi', 1],
  ])
  expect(client.sendChat).not.toHaveBeenCalled()
  expect(warned.client.sendChat).not.toHaveBeenCalled()

  const early = await setUp({})
  early.composer.store.set({ preparing: 1 })
  expect(await early.send(Promise.resolve('What is on this photo?'))).toBe(false)
  expect(early.client.sendChat).not.toHaveBeenCalled()
})

test('a message sent in one chat changes nothing in the chat that is opened meanwhile', async () => {
  const chats = [chatOf('c1', []), chatOf('c2', [])]
  let fail = (_: Error) => {}
  const failing = () =>
    new Promise<SendChatResult>((_, reject) => {
      fail = reject
    })
  const { send, core, state, written, turns } = await setUp({
    chats,
    members: { sendChat: failing },
  })
  const sending = send()
  await expect.poll(() => openTurn(state())).toBeDefined()
  turns.enterCloud('c2')
  core.go({ selectedId: 'c2' })
  core.takeOver(chats[1]!)
  fail(new TypeError('Failed to fetch'))
  await sending
  expect(state()).toMatchObject({
    askedTurns: {},
    attention: { c1: 'error' },
    openChat: { id: 'c2' },
  })
  expect(alert).toHaveBeenCalledWith(expect.stringContaining('Network unavailable'))
  expect(written()).toEqual(['Hi', 1])
})

test('what was spoken goes to the chat that was open, though its last words come later', async () => {
  const { send, core, client } = await setUp({ chats: [chatOf('c1', []), chatOf('c2', [])] })
  let understand = (_text: string) => {}
  const sending = send(new Promise((resolve) => (understand = resolve)))
  core.go({ selectedId: 'c2' })
  understand('To the very end')
  await sending
  const message = { sessionId: 'c1', content: 'To the very end' }
  expect(client.sendChat).toHaveBeenCalledExactlyOnceWith(expect.objectContaining(message))
})

test.each([
  ['not accepted by the server', new CloudChatSendFailedError('Offline'), ['', 0]],
  ['stopped by the user', new CloudChatCancelledError(), ['Hi', 1]],
])('a message %s is no reason for an alert', async (_, error, left) => {
  // One of an earlier day that says the same.
  const createdAt = '2026-01-01T00:00:00.000Z'
  const failed = {
    id: 'f',
    role: 'user',
    content: 'Hi',
    createdAt,
    clientDelivery: 'failed',
  } as const
  const { send, state, written } = await setUp({
    chats: [chatOf('c1', [failed])],
    members: {
      sendChat: async () => {
        throw error
      },
    },
  })
  await send()
  expect(written()).toEqual(left)
  expect(openTurn(state())).toBeUndefined()
  expect(alert).not.toHaveBeenCalled()
})

test('a chat that is still replying takes no message, and the user keeps what was written', async () => {
  const quote = { sessionId: 'c1', messageId: 'a1' }
  const { send, core, client, turns, written, state } = await setUp({
    chats: [chatOf('c1', [message('a1')], { cloudChat: true })],
  })
  core.store.set({ quote })
  turns.enterCloud('c1')
  await send()
  expect(alert).toHaveBeenCalledWith(expect.stringContaining('still replying'))
  expect(client.sendChat).not.toHaveBeenCalled()
  expect(written()).toEqual(['Hi', 1])
  expect(state().quote).toBe(quote)
})

test('a reply that only waits for an answer is told to do without, and the message follows it', async () => {
  const question = { id: 'q', sessionId: 'c1', deferrable: true } as AskUserRequest
  const { send, core, client, turns } = await setUp({
    chats: [chatOf('c1', [], { cloudChat: true })],
    members: {
      pendingQuestions: createStore({ requests: [question] }),
      deferCloudAskUser: async () => void setTimeout(() => turns.leaveCloud('c1'), 50),
    },
  })
  // An edit of the chat removed it after it was chosen.
  core.store.set({ quote: { sessionId: 'c1', messageId: 'removed' } })
  turns.enterCloud('c1')
  await send()
  expect(client.sendChat).toHaveBeenCalledWith(
    expect.objectContaining({
      sessionId: 'c1',
      content: 'Hi',
      images: [image],
      modelId: 'm1',
    }),
  )
})

test.each([
  ['refused', new CloudChatApiError('Not enough credits', 402), true, 1],
  ['refused while no reply runs', new CloudChatApiError('Not enough credits', 402), false, 0],
  ['lost with the line', new TypeError('Failed to fetch'), true, 0],
])(
  "of a message of a free chat that was %s, the user is told what he can't see",
  async (...row) => {
    const [, cause, isReplying, alerts] = row
    const { send, turns } = await setUp({
      chats: [chatOf('c1', [], { freeChat: true, cloudChat: true })],
      members: {
        async insertFreeChatMessage() {
          if (!isReplying) turns.leaveCloud('c1')
          throw new CloudChatSendFailedError(cause.message, { cause })
        },
      },
    })
    turns.enterCloud('c1')
    await send()
    expect(vi.mocked(window.alert).mock.calls).toEqual(Array(alerts).fill([cause.message]))
  },
)

test('a reply that has ended before its message is answered stays ended', async () => {
  const chat = chatOf('c1', [])
  const { send, state, turns } = await setUp({
    chats: [chat],
    members: {
      async sendChat() {
        turns.enterCloud('c1')
        turns.leaveCloud('c1')
        return answer(chat)
      },
    },
  })
  await send()
  expect(openTurn(state())).toBeUndefined()
})

test('a message waits until it is known what became of the one that the user has stopped', async () => {
  const { send, client, turns, written } = await setUp({})
  turns.submissions.set('c1', new AbortController())
  turns.enterCloud('c1')
  turns.stopSubmission('c1')
  const sent = send()
  await expect.poll(written).toEqual(['', 0])
  turns.leaveCloud('c1')
  await sent
  expect(client.sendChat).toHaveBeenCalledOnce()
  expect(alert).not.toHaveBeenCalled()
})

test('in a free chat a message joins the conversation, and may cut the reply short', async () => {
  // A question that the user never answered holds up nothing any more.
  const question = { status: 'pending', deferrable: true } as ChatInteraction
  const asked = message('a1', { turnOutcome: 'complete', interactions: [question] })
  const chat = chatOf('c1', [asked], { freeChat: true, cloudChat: true })
  const insertFreeChatMessage = vi.fn(async () => chat)
  const discardFreeChatInFlight = vi.fn(async () => chat)
  const { send, client, turns } = await setUp({
    chats: [chat],
    members: {
      insertFreeChatMessage,
      discardFreeChatInFlight,
      deferCloudAskUser: vi.fn(async () => {}),
      evaluateFreeChatInterrupt: async () => ({ action: 'interrupt', streamId: 's1' }) as never,
    },
  })
  turns.enterCloud('c1')
  await send()
  expect(client.deferCloudAskUser).not.toHaveBeenCalled()
  expect(insertFreeChatMessage).toHaveBeenCalledOnce()
  expect(client.sendChat).not.toHaveBeenCalled()
  // The answer to the message may be under way by then.
  const judged = { sessionId: 'c1', streamId: 's1' }
  await expect.poll(() => discardFreeChatInFlight).toHaveBeenCalledExactlyOnceWith(judged)
})

test('the first message of a new chat is on screen while its chat is made', async () => {
  const chat = chatOf('c1', [])
  const makings: (() => void)[] = []
  const createSession = () =>
    new Promise<SessionDetail>((resolve) => makings.push(() => resolve(chat)))
  const sendChat = () => new Promise<SendChatResult>(() => {})
  const members = { createSession, sendChat }
  const { send, core, state, written } = await setUp({ chats: [chat], members })
  core.go({ selectedId: null })
  const texts = () => shownChat(state())?.messages.map(({ content }) => content)

  const stopped = send()
  await expect.poll(() => texts()).toEqual(['Hi', ''])
  core.markAsked(NEW_CHAT_ID, null)
  makings[0]?.()
  await stopped
  expect([texts(), written(), state().selectedId]).toEqual([[], ['Hi', 1], 'c1'])

  core.go({ selectedId: null })
  void send()
  await expect.poll(() => texts()).toEqual(['Hi', ''])
  makings[1]?.()
  await expect.poll(() => state().selectedId).toBe('c1')
  expect(texts()).toEqual(['Hi', ''])
})

test('a chat that is made late takes nobody away from the one that was opened meanwhile', async () => {
  const chats = [chatOf('c1', []), chatOf('c2', [])]
  let make = () => {}
  const createSession = () =>
    new Promise<SessionDetail>((resolve) => {
      make = () => resolve(chats[0]!)
    })
  const { send, core, client, state } = await setUp({ chats, members: { createSession } })
  core.go({ selectedId: null })
  const sent = send()
  await expect.poll(() => openTurn(state())).toBeDefined()
  core.go({ selectedId: 'c2' })
  make()
  await sent
  expect(client.sendChat).toHaveBeenCalledWith(expect.objectContaining({ sessionId: 'c1' }))
  expect(state().selectedId).toBe('c2')
})

test('what is sent after a stopped first message gets the chat that is being made, and goes alone', async () => {
  let make = () => {}
  const createSession = vi.fn(
    () =>
      new Promise<SessionDetail>((resolve) => {
        make = () => resolve(chat)
      }),
  )
  const chat = chatOf('c1', [])
  const { send, core, client, composer, state, written } = await setUp({
    chats: [chat],
    members: { createSession },
  })
  core.go({ selectedId: null })
  const stopped = send()
  await expect.poll(() => openTurn(state())).toBeDefined()
  core.markAsked(NEW_CHAT_ID, null)
  composer.store.set({ draft: 'Rather this' })
  const sent = send()
  await expect.poll(() => openTurn(state())).toBeDefined()
  make()
  await Promise.all([stopped, sent])
  expect(createSession).toHaveBeenCalledOnce()
  expect(client.sendChat).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ sessionId: 'c1', content: 'Rather this' }),
  )
  expect([state().selectedId, written()]).toEqual(['c1', ['Hi', 1]])
})

test('a second message waits in the composer until the chat of the first is made', async () => {
  let make = (_chat: SessionDetail) => {}
  const createSession = vi.fn(() => new Promise<SessionDetail>((resolve) => (make = resolve)))
  const { send, core, state, written, composer } = await setUp({ members: { createSession } })
  core.go({ selectedId: null })
  void send()
  await expect.poll(() => openTurn(state())).toBeDefined()
  composer.store.set({ draft: 'And another thing' })
  await send()
  expect(written()).toEqual(['And another thing', 0])

  // The last words of a spoken one may come when it is.
  let understand = (_text: string) => {}
  const isSpokenSent = send(new Promise((resolve) => (understand = resolve)))
  make(chatOf('c1', []))
  await expect.poll(() => state().selectedId).toBe('c1')
  understand('and a spoken one')
  expect(await isSpokenSent).toBe(false)
  expect(createSession).toHaveBeenCalledOnce()
})

test('what the user writes on while a text is looked at goes out with it, and is looked at too', async () => {
  const looks: ((passes: boolean) => void)[] = []
  const confirmSecretPaste = vi.fn(() => new Promise<boolean>((pass) => looks.push(pass)))
  const chat = chatOf('c1', [message('u1', { content: 'Old' })])
  const { send, editing, client, composer, state } = await setUp({
    chats: [chat],
    confirmSecretPaste,
  })
  const sending = send()
  composer.store.set({ draft: 'Hi there' })
  looks[0]?.(true)
  await expect.poll(() => looks).toHaveLength(2)
  looks[1]?.(true)
  await sending
  expect(confirmSecretPaste).toHaveBeenLastCalledWith('Hi there')
  expect(client.sendChat).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ content: 'Hi there' }),
  )
  editing.startEdit(chat.messages[0]!)
  const editingAgain = editing.submitEditMessage()
  editing.cancelEdit()
  looks[2]?.(true)
  await editingAgain
  expect(state().edit).toBeNull()
  expect(client.sendChat).toHaveBeenCalledOnce()
})

test('the first message goes with the model chosen for it, not with that of the chat it makes', async () => {
  const chat = chatOf('c1', [])
  const { send, core, client, composer, state } = await setUp({
    chats: [chat],
    members: { createSession: async () => chat },
  })
  core.go({ selectedId: null })
  composer.modelForSend = () => ({ modelId: state().selectedId ? 'of the chat' : 'chosen' })
  await send()
  expect(client.sendChat).toHaveBeenCalledWith(expect.objectContaining({ modelId: 'chosen' }))
})

/** An edit of the second message of a cloud chat, which `members` let fail. */
async function editInCloud(
  members: Partial<MobileClient>,
  confirmSecretPaste?: () => Promise<boolean>,
) {
  const messages = ['u1', 'u2', 'a2'].map((id) => message(id, { content: id, images: [image] }))
  const chats = [chatOf('c1', messages, { cloudChat: true }), chatOf('c2', [])]
  const screen = await setUp({ chats, members, confirmSecretPaste })
  screen.composer.store.set({ draft: '', images: [] })
  screen.editing.startEdit(messages[1]!)
  screen.editing.changeEdit({ text: 'New', modelId: 'm2' })
  return { ...screen, chat: chats[0]!, messages }
}

const offline = { sendChat: () => Promise.reject(new TypeError('Failed to fetch')) }

test('an edit that could not be sent stands in its form again, and goes out as the edit that it is', async () => {
  const { editing, client, state, written } = await editInCloud(offline)
  await editing.submitEditMessage()
  expect(alert).toHaveBeenCalledWith(expect.stringContaining('Network unavailable'))
  const edit = { messageId: 'u2', text: 'New', images: [image], modelId: 'm2' }
  expect(state().edit).toMatchObject(edit)
  expect(written()).toEqual(['', 0])

  client.sendChat = vi.fn(async () => ({}) as SendChatResult)
  await editing.submitEditMessage()
  const asEdit = { rewindFromMessageId: 'u2' }
  expect(client.sendChat).toHaveBeenCalledExactlyOnceWith(expect.anything(), asEdit)
  expect([state().edit, written()]).toEqual([null, ['', 0]])
})

type EditScreen = Awaited<ReturnType<typeof editInCloud>>

const showAfter =
  (...rows: ChatMessage[]) =>
  ({ core, chat, messages }: EditScreen) => {
    chat.messages = [messages[0]!, ...rows]
    core.takeOver({ ...chat })
  }

test.each<[string, (screen: EditScreen) => void, [string, number]]>([
  ['has arrived after all', showAfter(message('u3', { content: 'New' })), ['', 0]],
  ['is for a message that others have removed', showAfter(), ['New', 1]],
  ['is left with its chat', ({ core }) => core.go({ selectedId: 'c2' }), ['New', 1]],
  [
    'is left for another one',
    ({ editing, messages }) => editing.startEdit(messages[0]!),
    ['New', 1],
  ],
  ['is given up', ({ editing }) => editing.cancelEdit(), ['', 0]],
])('an edit that could not be sent and %s ends there', async (_, happen, left) => {
  const screen = await editInCloud(offline)
  await screen.editing.submitEditMessage()
  happen(screen)
  expect(screen.written()).toEqual(left)
  expect(screen.state().edit?.text).not.toBe('New')
})

test('an edit asks again for each message that others have written since, for no other, and never in the dark', async () => {
  const refreshCloudSession = vi.fn<MobileClient['refreshCloudSession']>(async () => 'network')
  const { editing, client, chat, state } = await editInCloud({ refreshCloudSession })
  await editing.submitEditMessage()
  expect(alert).toHaveBeenCalledWith(expect.stringContaining('Network unavailable'))
  expect(window.confirm).not.toHaveBeenCalled()
  expect(state().edit?.text).toBe('New')

  refreshCloudSession.mockImplementation(async () => {
    // As many as before, but not the same.
    if (vi.mocked(window.confirm).mock.calls.length === 1) {
      const onItsWay = message('u9', { clientDelivery: 'sending' })
      const unsent = message('u8', { clientDelivery: 'failed' })
      chat.messages = [...chat.messages.slice(0, 2), onItsWay, unsent]
    }
    return 'ok'
  })
  await editing.submitEditMessage()
  expect(window.confirm).toHaveBeenCalledTimes(2)
  expect(window.confirm).toHaveBeenLastCalledWith(expect.stringContaining('2 messages'))
  expect(client.sendChat).toHaveBeenCalledOnce()
})

/** How far an edit comes, and then something happens. */
const STAGES = ['looked at', 'loaded', 'asked about', 'loaded again', 'sent', 'refused'] as const

type Happening = (screen: EditScreen, stage: (typeof STAGES)[number]) => unknown

const onServer = (change: (messages: ChatMessage[]) => ChatMessage[]): Happening => {
  return ({ chat, core }, stage) => {
    chat.messages = change(chat.messages)
    // Before, the app learns of it when it loads the chat.
    if (stage === 'refused') core.takeOver({ ...chat })
  }
}

/** Where its words are then: in the chat, the form, the composer, or nowhere. Null: can't happen. */
test.each<[string, Happening, ...(string | null)[]]>([
  ['nothing', () => {}, 'chat', 'chat', 'chat', 'chat', 'chat', 'form'],
  [
    'the user taps "Cancel", or "Stop" where that stands',
    async ({ editing, core, state }, stage) => {
      if (stage === 'loaded again' || stage === 'sent') core.markAsked('c1', null)
      else editing.cancelEdit()
      // However long the chat takes to load.
      if (stage === 'loaded again') await expect.poll(() => state().edit?.text).toBe('New')
      if (stage === 'sent') throw new CloudChatCancelledError()
    },
    ...['', '', null, 'form', 'form', ''],
  ],
  ['the user says no', () => false, null, null, 'form', null, null, null],
  [
    'the user writes on in the form',
    ({ editing }) => editing.changeEdit({ text: 'Newer' }),
    ...['chat', 'chat', null, null, null, 'form'],
  ],
  [
    'the user begins to edit another message',
    ({ editing, messages }) => editing.startEdit(messages[0]!),
    ...['chat', 'chat', null, null, null, 'composer'],
  ],
  [
    'the user goes back within the chat',
    ({ editing }) => editing.leaveEdit(),
    ...['chat', 'chat', null, null, null, 'composer'],
  ],
  [
    'the user leaves the chat',
    ({ core }) => core.go({ inChat: false }),
    ...['chat', 'chat', null, 'chat', 'chat', 'composer'],
  ],
  [
    'the user edits a message of another chat',
    ({ core, editing }) => {
      core.go({ selectedId: 'c2' })
      editing.startEdit(message('u7', { content: 'Elsewhere' }))
    },
    ...['chat', 'chat', null, 'chat', 'chat', 'composer'],
  ],
  [
    'the user leaves the screen',
    ({ unmount }) => unmount(),
    ...['chat', 'chat', null, 'chat', 'chat', 'composer'],
  ],
  [
    'the user signs out',
    ({ client, core }, stage) => {
      core.go({ inChat: false })
      Object.assign(client, {
        getSessionSync: () => null,
        getAuthStateSync: () => ({ user: null }),
      })
      if (stage === 'sent') throw new CloudChatCancelledError()
    },
    ...['composer', 'composer', null, 'composer', 'composer', null],
  ],
  [
    'another device adds a message',
    onServer((messages) => [...messages, message('u8')]),
    ...['chat', 'chat', 'chat', 'chat', null, 'form'],
  ],
  [
    'another device removes the message',
    onServer(([first]) => [first!]),
    ...['composer', 'composer', 'composer', 'composer', null, 'composer'],
  ],
])('an edit arrives or is back in sight when meanwhile this happens: %s', async (...row) => {
  const [, happen, ...ends] = row
  const found: typeof ends = []
  for (const [index, stage] of STAGES.entries()) {
    if (ends[index] === null) {
      found.push(null)
      continue
    }
    let loads = 0
    let counted = 0
    const sent: unknown[] = []
    let isReached = false
    const reach = (reached: typeof stage) => {
      if (reached !== stage || isReached) return
      isReached = true
      return happen(screen, stage)
    }
    vi.mocked(window.confirm).mockImplementation((question = '') => {
      counted = Number(/\d+/.exec(question)?.[0] ?? 1)
      return reach('asked about') !== false
    })
    const screen = await editInCloud(
      {
        async refreshCloudSession() {
          loads += 1
          await reach(loads === 1 ? 'loaded' : 'loaded again')
          return 'ok'
        },
        async sendChat({ content }, { rewindFromMessageId } = {}) {
          if (stage === 'refused') throw new TypeError('Failed to fetch')
          await reach('sent')
          const { chat } = screen
          const from = chat.messages.findIndex(({ id }) => id === rewindFromMessageId)
          expect(chat.messages.length - from).toBe(counted)
          chat.messages = [...chat.messages.slice(0, from), message('u9', { content })]
          sent.push(content)
          return answer(chat)
        },
      },
      async () => {
        await reach('looked at')
        return true
      },
    )
    await screen.editing.submitEditMessage()
    await reach('refused')

    const places = {
      chat: screen.chat.messages.some(({ content }) => content === 'New'),
      form: screen.state().edit?.text.startsWith('New'),
      composer: (await screen.restart(() => sent.length > 0)).includes('New'),
    }
    if (places.form) places.composer = false
    found.push(
      Object.entries(places)
        .filter(([, isThere]) => isThere)
        .map(([place]) => place)
        .join(' and '),
    )
    expect(sent).toEqual(places.chat ? ['New'] : [])
    await screen.unmount()
  }
  expect(found).toEqual(ends)
})

test.each([
  ['at the question of the edit', async () => true],
  ['for the secret in them', async () => false],
])('words that the user keeps back %s go with their form, as if never sent', async (_, gate) => {
  vi.mocked(window.confirm).mockReturnValue(false)
  const { core, editing, state, written, restart } = await editInCloud({}, gate)
  await editing.submitEditMessage()
  expect(state().edit).toMatchObject({ text: 'New', images: [image] })
  core.go({ selectedId: 'c2' })
  expect([state().edit, written()]).toEqual([null, ['', 0]])
  expect(await restart(() => false)).toBe('')
})

test('who leaves the chat before the question, and then says no, finds the words in the composer', async () => {
  vi.mocked(window.confirm).mockReturnValue(false)
  const screen = await editInCloud({
    async refreshCloudSession() {
      screen.core.go({ inChat: false })
      return 'ok'
    },
  })
  await screen.editing.submitEditMessage()
  expect(window.confirm).toHaveBeenCalledOnce()
  expect(screen.written()).toEqual(['New', 1])
  expect(screen.state().edit).toBeNull()
})

test('the question of an edit waits for a user who looks at another app', async () => {
  const isHidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  const { editing, client } = await editInCloud({})
  const whenSent = editing.submitEditMessage()
  await expect.poll(() => isHidden.mock.calls.length).toBeGreaterThan(0)
  expect(window.confirm).not.toHaveBeenCalled()
  isHidden.mockReturnValue(false)
  document.dispatchEvent(new Event('visibilitychange'))
  await whenSent
  expect(client.sendChat).toHaveBeenCalledOnce()
})

test('an edit on its way is overtaken by no message, and not stopped by the end of a reply before it', async () => {
  let loads = 0
  const screen = await editInCloud({
    async refreshCloudSession() {
      loads += 1
      if (loads === 2) {
        screen.composer.store.set({ draft: 'And tea?' })
        await screen.send()
        screen.turns.tell({ type: 'stopped', sessionId: 'c1', messageId: 'a2' })
      }
      return 'ok'
    },
  })
  const { core, editing, client, written } = screen
  followChatStream(core, { showChatError() {}, clearChatError() {} })
  await editing.submitEditMessage()
  expect(client.sendChat).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ content: 'New' }),
    expect.anything(),
  )
  expect(written()).toEqual(['And tea?', 0])
})

test('an edited message cuts a local chat only when the user agrees and the chat can reply', async () => {
  const chat = chatOf('c1', [message('u1', { content: 'Old' }), message('a1')])
  const truncateSessionLocal = vi.fn(async () => {
    chat.messages = []
    return { removedMessageCount: 2 }
  })
  const sendChat = vi.fn(async () => {
    throw new Error('Offline')
  })
  const { editing, turns, written, state } = await setUp({
    chats: [chat],
    members: { truncateSessionLocal, sendChat },
  })
  editing.startEdit(chat.messages[0]!)
  editing.changeEdit({ text: 'New' })
  turns.enterCloud('c1')
  await editing.submitEditMessage()
  expect(truncateSessionLocal).not.toHaveBeenCalled()
  expect(state().edit?.text).toBe('New')

  turns.leaveCloud('c1')
  vi.mocked(window.confirm).mockReturnValueOnce(false)
  await editing.submitEditMessage()
  expect(truncateSessionLocal).not.toHaveBeenCalled()
  expect(state().edit?.text).toBe('New')

  await editing.submitEditMessage()
  expect(window.confirm).toHaveBeenLastCalledWith(expect.stringContaining('2 messages'))
  expect(truncateSessionLocal).toHaveBeenCalledWith('c1', 'u1')
  expect(written()).toEqual(['New\n Hi', 1])
  expect(state().edit).toBeNull()
  expect(openTurn(state())).toBeUndefined()
})
