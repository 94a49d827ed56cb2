import { afterAll, expect, test, vi } from 'vitest'
import { startTestEndpoint } from '../model/test-endpoint'
import { startServerAndClient } from '../test-client'

const endpoint = await startTestEndpoint({ takesAnyOption: true })
afterAll(() => endpoint.stop())
const model = { url: endpoint.url, key: '', name: 'plain' }
const { client, server } = await startServerAndClient({ model })

type Message = Parameters<typeof client.sendChat>[0]
const DEEP = 'online:deep'

interface OpenChat {
  sessionId: string
  /** The next reply goes on only at the end. */
  hold: () => void
  send: (content: string, modelId?: string) => Promise<unknown>
  insert: (content: string, modelId?: string) => Promise<unknown>
}

test.each<[string, (chat: OpenChat) => Promise<unknown>]>([
  [
    'written during its first reply',
    async ({ hold, send, insert }) => {
      hold()
      await send('Two', DEEP)
      await insert('Three')
    },
  ],
  [
    'written after one that was picked for during a reply',
    async ({ hold, send, insert }) => {
      hold()
      await send('Two')
      await insert('Three', DEEP)
      await insert('Four')
    },
  ],
  [
    'sent again, however often the chat was loaded meanwhile',
    async ({ sessionId, send }) => {
      const { serverSessionId } = client.getSessionSync(sessionId) ?? {}
      server.faults.add({ path: `/api/chat/sessions/${serverSessionId}/turns`, status: 503 })
      await expect(send('Two', DEEP)).rejects.toThrow()
      await client.refreshCloudSession(sessionId)
      const failed = client.getSessionSync(sessionId)?.messages.at(-1)
      await client.resendFailedSend(sessionId, failed?.id ?? '')
    },
  ],
])('the model that the user has picked answers a message %s', async (_, talk) => {
  const { id: sessionId } = await client.createSession({ cloudChat: true })
  const request = vi.spyOn(globalThis, 'fetch')
  const withModel = (content: string, modelId?: string): Message => ({
    ...{ sessionId, content },
    ...(modelId && { modelId }),
  })
  const send = (...message: [string, string?]) => client.sendChat(withModel(...message))
  const insert = (...message: [string, string?]) =>
    client.insertFreeChatMessage(withModel(...message))
  // Another model has answered before.
  await send('One')
  await expect.poll(() => client.getSessionSync(sessionId)?.messages.at(-1)?.modelId).toBe('plain')
  await expect.poll(() => client.isSessionTurnActive(sessionId)).toBe(false)
  client.account.offerModels([DEEP, 'online:auto'].map((name) => ({ name, multiplier: 1 })))
  request.mockClear()
  endpoint.requests.length = 0
  let letGo = () => {}
  const hold = () => {
    letGo = endpoint.holdNextAnswer()
  }

  await talk({ sessionId, hold, send, insert })
  const models = request.mock.calls
    .filter(([url]) => /\/(turns|insert)(\?.*)?$/.test(String(url)))
    .map(([, init]) => JSON.parse(String(init?.body)).modelId)
  expect(models.slice(models.indexOf('deep'))).toEqual(['deep', 'deep'])
  expect(client.getSessionSync(sessionId)?.modelId).toBe(DEEP)

  // The server reports what it still waits for when the endpoint ends, and a report after the last test
  // fails the whole run.
  letGo()
  const asked = client.getSessionSync(sessionId)?.messages.filter(({ role }) => role === 'user')
  await expect.poll(() => endpoint.requests).toHaveLength((asked?.length ?? 0) - 1)
})
