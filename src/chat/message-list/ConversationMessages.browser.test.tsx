import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { SIGNED_OUT, type UserRecord } from '@/client/account/auth-records'
import { ClientProvider } from '@/client/ClientProvider'
import type { SessionDetail } from '@/client/chats/session-records'
import type { MobileClient } from '@/client/mobile-client'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { createStore } from '@/foundation/state/store'
import type { MessageActions } from '@/talk/message/message-actions'
import type { ChatScreen } from '../screen/chat-screen'
import type { ChatScreenState } from '../state/chat-screen-state'
import { chatOf, message, testScreen } from '../state/test-core'
import { ConversationMessages } from './ConversationMessages'

const english = { preference: 'en', resolved: 'en' } as const
const jumpToMessage = vi.fn()

afterEach(() => {
  vi.useRealTimers()
  vi.clearAllMocks()
})

/** Shows a chat; without messages a new one. */
async function showChat(
  messages?: ChatMessage[],
  state: Partial<ChatScreenState> = {},
  chat: Partial<SessionDetail> = {},
) {
  const members: Partial<MobileClient> = {
    canUseCloudChat: () => true,
    setPreferCloudChat: vi.fn(),
    getAuthStateSync: () => ({ ...SIGNED_OUT, user: { username: 'Mia' } as UserRecord }),
    onAuthStateChanged: () => () => undefined,
    getEnvConfig: async () => ({ isDev: false, currentEnvironment: 'prod', environments: {} }),
  }
  const { core, client } = testScreen(messages ? [chatOf('c', messages, chat)] : [], members)
  core.store.set(state)
  const composer = { store: createStore({ draft: 'An old draft' }), openEdit: vi.fn(), models: [] }
  const screen = {
    core,
    composer: composer as unknown as ChatScreen['composer'],
    orbels: { orbels: [], butler: null },
    home: {},
    editing: {},
    errors: { clearChatError: vi.fn() },
    reply: { continueFromErrorNotice: vi.fn() },
    retryLoad: vi.fn(),
  } as unknown as ChatScreen
  await render(
    <ClientProvider client={client}>
      <I18nProvider initialLocale={english}>
        <ConversationMessages
          sessionId={messages ? 'c' : null}
          screen={screen}
          actions={{ jumpToMessage } as Partial<MessageActions> as MessageActions}
          onOpenDesktop={vi.fn()}
        />
      </I18nProvider>
    </ClientProvider>,
  )
  return screen
}

test.each([
  [4, 59, 'Good evening'],
  [5, 0, 'Good morning'],
  [11, 59, 'Good morning'],
  [12, 0, 'Good afternoon'],
  [18, 0, 'Good evening'],
])('at %d:%d a new chat says "%s"', async (hour, minute, greeting) => {
  vi.useFakeTimers({ now: new Date(2026, 4, 20, hour, minute), toFake: ['Date'] })
  await showChat()
  await expect.element(page.getByRole('heading')).toHaveTextContent(`${greeting}, Mia`)
})

test('a new chat offers beginnings, and to run on this device', async () => {
  const { composer, core } = await showChat()
  await page.getByRole('button', { name: 'Brainstorm' }).click()
  expect(composer.store.get().draft).toBe('Help me brainstorm ideas about: ')

  core.store.set({ preferCloud: true })
  await page.getByRole('switch').click()
  expect(core.client.setPreferCloudChat).toHaveBeenCalledWith(false)
  await expect.element(page.getByText(/will pause the chat/)).toBeVisible()
})

test('a reply is read out once, when it is complete', async () => {
  const reply = message('a1', { content: 'The **path** follows' })
  const { core } = await showChat([message('u1', { content: 'Hi' }), reply])
  const spoken = page.getByRole('status')
  core.markAsked('c', { phase: 'running' })
  await expect.element(page.getByText('path')).toBeVisible()
  await expect.element(spoken).toBeEmptyDOMElement()
  core.markAsked('c', null)
  await expect.element(spoken).toHaveTextContent('The path follows')
  await expect.element(spoken).toBeEmptyDOMElement()
})

test('only messages that say something have a row, and the reply that is to come', async () => {
  const hidden = { ...message('a2', { content: 'Secret' }), hide: true }
  const tip = { v: 1, direction: 'from', orbelId: 'o', name: 'Ada' }
  const silent = message('a3', { origin: 'peer-tip-from', content: JSON.stringify(tip) })
  const all = [message('u1', { content: 'Hi' }), message('a1'), hidden, silent, message('a4')]
  const { core } = await showChat(all)
  const rows = () =>
    [...document.querySelectorAll<HTMLElement>('[data-message-id]')].map(
      (row) => row.dataset.messageId,
    )
  expect(rows()).toEqual(['u1'])
  core.markAsked('c', { phase: 'running' })
  await expect.poll(rows).toEqual(['u1', 'a4'])
})

test('a reply leads to the message that it answers, in chats that show that', async () => {
  const asked = [message('u1', { content: 'Rain?' }), message('u2', { content: 'Boots?' })]
  const reply = message('a1', { content: 'No', replyToMessageIds: ['u1'] })
  const link = page.getByRole('button', { name: 'Reply: Rain?' })
  await showChat([...asked, reply])
  await expect.element(page.getByText('No', { exact: true })).toBeVisible()
  await expect.element(link).not.toBeInTheDocument()

  await showChat([...asked, reply], {}, { showReplyLinks: true })
  await link.click()
  expect(jumpToMessage).toHaveBeenCalledExactlyOnceWith('u1')
})

test('a conversation that a messenger leads can be copied, not changed', async () => {
  const all = [message('u1', { content: 'Hi' }), message('a1', { content: 'Hello' })]
  const offered = () =>
    page
      .getByRole('article')
      .getByRole('button')
      .elements()
      .map((button) => button.getAttribute('title'))
  await showChat(all, {}, { cloudChat: true, channelLane: 'wechat' })
  await expect.poll(offered).toEqual(['Copy', 'Copy'])
})

test.each([
  ['u3', 'Editing restarts the chat from this message.'],
  ['u1', 'Editing restarts the chat from this message; the 3 messages after it will be removed.'],
])('while %s is written anew, the user is told what goes', async (messageId, notice) => {
  const edit = { sessionId: 'c1', messageId, text: 'Hi', images: [], modelId: 'auto' }
  const all = ['u1', 'a1', 'u2', 'u3'].map((id) => message(id, { content: id }))
  await showChat(all, { edit })
  await expect.element(page.getByText(notice, { exact: true })).toBeVisible()
  await expect.element(page.getByRole('textbox')).toHaveFocus()
})

test('a technical failure is told kindly, and a press on it continues the reply', async () => {
  const error = `TypeError: ${'x'.repeat(300)}`
  const failed = message('a1', { turnOutcome: 'error', content: 'Half a' })
  const { errors, reply } = await showChat([message('u1', { content: 'Hi' }), failed], {
    chatErrorBySession: { c: { messageId: 'a1', error } },
  })
  await expect.element(page.getByText(/The reply failed/)).toBeVisible()
  await page.getByText('Details', { exact: true }).click()
  await expect.element(page.getByText(error)).toBeVisible()
  await page.getByRole('button', { name: 'Close' }).click()
  expect(errors.clearChatError).toHaveBeenCalledWith('c')
  expect(reply.continueFromErrorNotice).not.toHaveBeenCalled()
  await page.getByText(/The reply failed/).click({ force: true })
  expect(reply.continueFromErrorNotice).toHaveBeenCalled()
})

test('a chat that cannot be reached can be tried again', async () => {
  const { retryLoad } = await showChat([], { load: { status: 'network', sessionId: 'c' } })
  await page.getByRole('button', { name: 'Retry' }).click()
  expect(retryLoad).toHaveBeenCalled()
})
