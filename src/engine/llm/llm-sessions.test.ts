import { beforeEach, expect, test, vi } from 'vitest'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { createLlmSession, updateLlmSession } from './llm-sessions'

const auth = { webUrl: 'https://server/', accessToken: 'token', deviceId: 'phone' }
const fetchMock = vi.fn<typeof fetch>()

beforeEach(() => {
  setHost(createMemoryHost())
  vi.stubGlobal('fetch', fetchMock.mockReset())
})

test.each([
  [' New chat ', undefined],
  [` ${'a'.repeat(250)}`, 'a'.repeat(200)],
  [`${'a'.repeat(199)}🐣`, 'a'.repeat(199)],
])('a chat titled %j is registered as %j', async (title, sent) => {
  fetchMock.mockResolvedValue(Response.json({ id: 'l1' }))
  expect(await createLlmSession({ ...auth, title })).toMatchObject({ id: 'l1' })
  const [url, request] = fetchMock.mock.calls[0]!
  expect(url).toBe('https://server/api/client/llm-sessions')
  expect(request).toMatchObject({
    method: 'POST',
    headers: { Authorization: 'Bearer token', 'X-Orbel-Device-Id': 'phone' },
  })
  expect(JSON.parse(String(request?.body))).toEqual({
    kind: 'chat',
    title: sent,
    deviceId: 'phone',
  })
})

test('a refused title fails with the words of the server, if it has any', async () => {
  const request = { ...auth, llmSessionId: 'a/b', title: 'Trip' }
  fetchMock.mockResolvedValue(new Response('Gone', { status: 404 }))
  await expect(updateLlmSession(request)).rejects.toThrow(new Error('Gone'))
  expect(fetchMock.mock.calls[0]?.[0]).toBe('https://server/api/client/llm-sessions/a%2Fb')
  fetchMock.mockResolvedValue(new Response('', { status: 500 }))
  const message = 'Failed to update LLM session (500)'
  await expect(updateLlmSession(request)).rejects.toThrow(new Error(message))
})
