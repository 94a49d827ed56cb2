import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import type { SessionDetail } from '@/client/chats/session-records'
import { chatMaker } from '../sending/first-message'
import { shownChat } from '../state/chat-screen-state'
import { chatOf, message, testScreen } from '../state/test-core'
import { useOlderPages, useOpenChat } from './use-open-chat'

/** A cloud chat is being opened; the test decides when and how it arrives. */
async function openChat(...stored: SessionDetail[]) {
  const loads: { resolve: (chat: SessionDetail) => void; reject: (error: Error) => void }[] = []
  const getSession = vi.fn(
    (_id: string, _options?: { forceRefresh?: boolean }) =>
      new Promise<SessionDetail>((resolve, reject) => loads.push({ resolve, reject })),
  )
  const screen = testScreen(stored, { getSession })
  screen.core.setSessionAttention('c1', 'done')
  const { result, act } = await renderHook(() => useOpenChat(screen.core))
  const state = () => screen.core.store.get()
  return { ...screen, getSession, loads, act, state, retry: () => result.current.retryLoad() }
}

const empty = chatOf('c1', [], { cloudChat: true })
const written = chatOf('c1', [message('u1', { content: 'Hi' })], { cloudChat: true })

test('a chat that the device holds opens at once; another one when it arrives', async () => {
  const held = await openChat(written)
  expect(held.state()).toMatchObject({ load: { status: 'idle' }, attention: {} })
  expect(held.state().openChat?.messages).toHaveLength(1)

  const { state, update } = await openChat(empty)
  expect(state().load).toEqual({ status: 'loading', sessionId: 'c1' })
  update(written)
  expect(state()).toMatchObject({ load: { status: 'idle' }, openChat: { messages: [{}] } })
})

test('a chat that is gone closes without a word', async () => {
  const { act, loads, state } = await openChat(written)
  await act(async () => loads[0]?.reject(new CloudChatApiError('Gone', 410)))
  expect(state()).toMatchObject({ selectedId: null, inChat: false, openChat: null })
})

test('a chat that cannot be reached shows what is stored, else offers to ask the server again', async () => {
  const offline = new CloudChatApiError('Offline', 0)
  const held = await openChat(written)
  await held.act(async () => held.loads[0]?.reject(offline))
  expect(held.state()).toMatchObject({ load: { status: 'idle' }, openChat: { messages: [{}] } })

  const { act, core, loads, state, retry, getSession } = await openChat(empty)
  await act(async () => loads[0]?.reject(offline))
  expect(state().load).toEqual({ status: 'network', sessionId: 'c1' })
  await act(async () => retry())
  expect(state().load).toEqual({ status: 'loading', sessionId: 'c1' })
  expect(getSession).toHaveBeenLastCalledWith('c1', { forceRefresh: true })
  await act(async () => loads[1]?.resolve(written))
  expect(state().load).toEqual({ status: 'idle' })

  await act(async () => core.go({ inChat: false }))
  await act(async () => core.go({ inChat: true }))
  expect(getSession).toHaveBeenLastCalledWith('c1', { forceRefresh: false })
})

test('a chat of which only an unsent message is known comes when the network is back', async () => {
  const unsent = message('u1', { clientDelivery: 'failed' })
  const { act, loads, state } = await openChat(chatOf('c1', [unsent], { cloudChat: true }))
  await act(async () => loads[0]?.reject(new CloudChatApiError('Offline', 0)))
  expect(state()).toMatchObject({ load: { status: 'network' }, openChat: { messages: [{}] } })
  window.dispatchEvent(new Event('online'))
  expect(loads).toHaveLength(1)
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValueOnce(false)
  window.dispatchEvent(new Event('offline'))
  await act(async () => window.dispatchEvent(new Event('online')))
  expect(state().load).toEqual({ status: 'loading', sessionId: 'c1' })
  await act(async () => loads[1]?.resolve(written))
  expect(state().load).toEqual({ status: 'idle' })
})

test('an answer for a chat that the user has left changes nothing', async () => {
  const other = chatOf('c2', [message('u2')])
  const { act, core, loads, state } = await openChat(empty, other)
  await act(async () => core.go({ selectedId: 'c2' }))
  await act(async () => loads[0]?.reject(new CloudChatApiError('Gone', 404)))
  expect(state()).toMatchObject({ selectedId: 'c2', inChat: true, openChat: { id: 'c2' } })
})

test('a first message whose chat is still being made is there again in the new chat', async () => {
  const { act, core, state } = await openChat(written)
  core.client.createSession = () => new Promise(() => {})
  const open = (selectedId: string | null) => act(async () => core.go({ selectedId }))
  await open(null)
  void chatMaker(core)({ content: 'On its way' }, true, async () => {})
  await open('c1')
  expect(shownChat(state())?.messages).toMatchObject([{ content: 'Hi' }])
  await open(null)
  expect(shownChat(state())?.messages[0]).toMatchObject({ content: 'On its way' })
})

test('a server that fails is not asked for older messages with each frame of a flick', async () => {
  const loadOlderMessages = vi.fn().mockRejectedValue(new CloudChatApiError('Offline', 0))
  const { core } = testScreen([written], { loadOlderMessages })
  const { result } = await renderHook(() => useOlderPages(core))
  void result.current()
  await new Promise((resolve) => setTimeout(resolve))
  void result.current()
  expect(loadOlderMessages).toHaveBeenCalledOnce()
})
