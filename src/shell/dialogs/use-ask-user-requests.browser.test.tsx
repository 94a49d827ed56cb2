import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { AskUserStore } from '@/engine/ask-user-store'
import { useAskUserRequests } from './use-ask-user-requests'

test('a question calls the user once, however often the server tells of it', async () => {
  const store = new AskUserStore()
  const client = {
    getAskUserSummary: async () => store.getSummary(),
    onAskUserRequest: store.onRequest,
    onAskUserCleared: store.onCleared,
    onChatStream: () => () => undefined,
  } as unknown as MobileClient
  const call = vi.fn()
  const { result, act } = await renderHook(() => useAskUserRequests(call), {
    wrapper: ({ children }) => <ClientProvider client={client}>{children}</ClientProvider>,
  })
  const question = { id: 'q', sessionId: 'chat', createdAt: '', questions: [{} as never] }

  await act(() => store.adoptCloudRequest(question, 'turn'))
  await act(() => store.adoptCloudRequest(question, 'turn'))
  expect(result.current.pending).toEqual([question])
  expect(call).toHaveBeenCalledTimes(1)

  await act(() => store.clearCloudRequest('q'))
  await act(() => store.adoptCloudRequest(question, 'turn'))
  expect(call).toHaveBeenCalledTimes(2)
})
