import { afterEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import type { WechatLogin } from '@/api/connectors/im-connectors'
import { CloudOrbelApiError } from '@/api/orbels/cloud-orbel-request'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { useWechatLogin } from './use-wechat-login'

afterEach(() => vi.useRealTimers())

const login = (status: WechatLogin['status']): WechatLogin => ({ id: '1', status })

/** `polls` are the questions to the server that wait for their answer. */
async function signIn() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const polls: { resolve: (login: WechatLogin) => void; reject: (error: Error) => void }[] = []
  const imConnectors = {
    startWechat: async () => login('wait'),
    pollWechat: () =>
      new Promise<WechatLogin>((resolve, reject) => void polls.push({ resolve, reject })),
    submitWechatCode: async () => login('scanned'),
  }
  const client = { imConnectors } as unknown as MobileClient
  const onBound = vi.fn()
  const { result, act } = await renderHook(() => useWechatLogin('ada', onBound), {
    wrapper: ({ children }) => <ClientProvider client={client}>{children}</ClientProvider>,
  })
  await act(() => result.current.start())
  const pass = (ms: number) => act(async () => void (await vi.advanceTimersByTimeAsync(ms)))
  return { result, act, polls, pass, onBound }
}

test('asks one question at a time, waits after a failure, and stops while digits are typed', async () => {
  const { result, act, polls, pass, onBound } = await signIn()
  await pass(60_000)
  expect(polls).toHaveLength(1)
  await act(async () => polls[0]!.reject(new Error('Network error: request timed out.')))
  await pass(2900)
  expect(polls).toHaveLength(1)
  await pass(200)
  expect(polls).toHaveLength(2)

  await act(async () => polls[1]!.resolve(login('need_verify')))
  expect(result.current).toMatchObject({
    login: { status: 'need_verify' },
    pollError: 'Network error: request timed out.',
  })
  await pass(60_000)
  expect(polls).toHaveLength(2)
  await act(() => result.current.submitDigits('1234'))
  await pass(1000)
  await act(async () => polls[2]!.resolve(login('confirmed')))
  expect(result.current).toMatchObject({ login: null, pollError: null })
  expect(onBound).toHaveBeenCalledOnce()
})

test('after the user has cancelled, nothing is asked and no late answer counts', async () => {
  const { result, act, polls, pass } = await signIn()
  await pass(1000)
  await act(async () => result.current.cancel())
  await act(async () => polls[0]!.resolve(login('scanned')))
  await pass(60_000)
  expect(result.current.login).toBeNull()
  expect(polls).toHaveLength(1)
  await act(async () => {
    const starting = result.current.start()
    result.current.cancel()
    await starting
  })
  expect(result.current.login).toBeNull()
})

test('a code that the server no longer knows has expired', async () => {
  const { result, act, polls, pass } = await signIn()
  await pass(1000)
  await act(async () => polls[0]!.reject(new CloudOrbelApiError('Unknown login', 404)))
  await pass(60_000)
  expect(result.current).toMatchObject({ login: { status: 'expired' }, pollError: null })
  expect(polls).toHaveLength(1)
})
