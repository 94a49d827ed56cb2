import { createElement } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import type { ListedSessions } from '@/client/chat-actions/session-list'
import type { SessionDetail, SessionSummary } from '@/client/chats/session-records'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import type { ChatSession } from '@/foundation/records/chat-records'
import { Listeners } from '@/foundation/state/listeners'
import { createStore } from '@/foundation/state/store'
import { chatOf, testScreen } from '../state/test-core'
import { useGoneChat } from './use-gone-chat'

afterEach(() => vi.restoreAllMocks())

const chat = chatOf('c1', [], { serverSessionId: 'remote' })
const gone = new Listeners<ChatSession>()

const follow = (core: Parameters<typeof useGoneChat>[0]) =>
  renderHook(() => useGoneChat(core), {
    wrapper: ({ children }) =>
      createElement(I18nProvider, {
        initialLocale: { preference: 'en', resolved: 'en' },
        children,
      }),
  })

/** The chat is open when the device learns which chats there are now. */
async function learn(...remaining: SessionDetail[]) {
  const sessions = remaining as object[] as SessionSummary[]
  const { core } = testScreen([chat], {
    sessionList: createStore<ListedSessions>({ sessions }),
    getSessionSync: (id) => remaining.find((session) => session.id === id) ?? null,
    onChatGone: gone.add,
  })
  await follow(core)
  return core.store.get()
}

test('a chat closes when it was deleted on another device, and only then', async () => {
  expect(await learn(chatOf('c2', []))).toMatchObject({ selectedId: null, inChat: false })
  expect(await learn(chat)).toMatchObject({ selectedId: 'c1', inChat: true })
})

test('the record that remains of two takes the place of the other', async () => {
  const other = { ...chat, id: 'c2' }
  expect(await learn(other)).toMatchObject({ selectedId: 'c2', inChat: true })
})

test('only of the chat that is open the user is told', async () => {
  const alert = vi.spyOn(window, 'alert').mockReturnValue()
  const { core } = testScreen([chat], { onChatGone: gone.add })
  await follow(core)
  for (const id of ['c2', 'c1']) gone.notify({ id, title: id } as ChatSession)
  expect(alert).toHaveBeenCalledExactlyOnceWith('“c1” was deleted on another device.')
})
