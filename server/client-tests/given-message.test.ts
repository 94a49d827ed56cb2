import { expect, test } from 'vitest'
import type { ChatMessage, GivenMessage } from '@/foundation/records/chat-records'
import { startServerAndClient } from '../test-client'
import { signInTo } from '../test-server'

const { client, server } = await startServerAndClient()
const otherDevice = await signInTo(server, { deviceId: 'other' })

const image = { mimeType: 'image/png', caption: 'A leaf' }
const given: Required<GivenMessage> = {
  content: 'What is this?',
  images: [{ ...image, base64: 'AAAA' }],
  quoteMessageId: 'an-earlier-message',
}

type Send = (message: GivenMessage & { sessionId: string }, path: string) => Promise<unknown>
const ways: [string, Send][] = [
  ['sent', (message) => client.sendChat(message)],
  [
    'written during a reply',
    async (message) => {
      await client.sendChat({ ...message, content: '/play ask' })
      await client.insertFreeChatMessage(message)
    },
  ],
  [
    'sent during a reply that this device has not heard of',
    async (message, path) => {
      const body = { error: 'Insert it', code: 'USE_FREE_CHAT_INSERT' }
      server.faults.add({ path: `${path}/turns`, status: 409, body })
      await client.sendChat(message)
    },
  ],
  [
    'sent again',
    async (message, path) => {
      server.faults.add({ path: `${path}/turns`, status: 500 })
      await expect(client.sendChat(message)).rejects.toThrow()
      const [failed] = client.getSessionSync(message.sessionId)?.messages ?? []
      await client.resendFailedSend(message.sessionId, failed?.id ?? '')
    },
  ],
]

test.each(ways)('all that the user gives reaches other devices: a message %s', async (_, send) => {
  const { id, serverSessionId } = await client.createSession({ cloudChat: true })
  const path = `/api/chat/sessions/${serverSessionId}`
  await send({ sessionId: id, ...given }, path)
  const { data } = await otherDevice.send('GET', path)
  const asked = ({ messages }: { messages: ChatMessage[] }) =>
    messages.findLast(({ role }) => role === 'user')
  expect(asked(data as { messages: ChatMessage[] })).toMatchObject({ ...given, images: [image] })
  expect(asked(await client.getSession(id))).toMatchObject(given)
})
