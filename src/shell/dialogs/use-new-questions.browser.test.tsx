import { expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { AskUserStore } from '@/engine/ask-user-store'
import { useNewQuestions } from './use-new-questions'

test('a question calls the user once, however often the server tells of it', async () => {
  const store = new AskUserStore()
  const question = (id: string, sessionId = 'chat') => ({
    id,
    sessionId,
    createdAt: '',
    questions: [{} as never],
  })
  store.adoptCloudRequest(question('earlier'), 'turn')
  const client = {
    pendingQuestions: store.pending,
    getSessionSync: (id: string) => (id === 'task' ? { miniprogTask: true } : null),
  } as unknown as MobileClient
  const call = vi.fn()
  const { act } = await renderHook(() => useNewQuestions(call), {
    wrapper: ({ children }) => <ClientProvider client={client}>{children}</ClientProvider>,
  })

  await act(() => store.adoptCloudRequest(question('q'), 'turn'))
  await act(() => store.adoptCloudRequest(question('q'), 'turn'))
  await act(() => store.clearCloudRequest('earlier'))
  expect(call).toHaveBeenCalledTimes(1)

  await act(() => store.clearCloudRequest('q'))
  await act(() => store.adoptCloudRequest(question('q'), 'turn'))
  expect(call).toHaveBeenCalledTimes(2)

  // The chats don't show it.
  await act(() => store.adoptCloudRequest(question('of a program', 'task'), 'turn'))
  expect(call).toHaveBeenCalledTimes(2)
})
