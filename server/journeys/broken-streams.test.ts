import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { MobileClient } from '@/client/mobile-client'
import type { ChatStreamEvent } from '@/foundation/records/chat-records'
import type { ChatPrefsPatch } from '@/foundation/records/session-chat-prefs'
import type { OrbelServer } from '../orbel-server'
import { delayAnswers, signIn, startTestClient } from '../test-client'
import { type SignedInDevice, signInTo, startTestServer } from '../test-server'

let server: OrbelServer
let client: MobileClient
let otherDevice: SignedInDevice
beforeAll(async () => {
  server = await startTestServer({ modelPace: 0.02 })
  client = await startTestClient()
  await signIn(client, server)
  otherDevice = await signInTo(server)
})
afterAll(async () => {
  await client.logout()
  await server.stop()
})

/** The same numbers for the same seed, from 0 up to 1. */
function randomNumbers(seed: number): () => number {
  let state = seed
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return state / 2 ** 32
  }
}

/** What a screen shows that takes over each session update and adds the events that follow. */
function watchReplies(sessionId: string): Map<string, string> {
  const texts = new Map<string, string>()
  const take = (messages: { id: string; role: string; content: string }[]) => {
    texts.clear()
    for (const { id, role, content } of messages) if (role === 'assistant') texts.set(id, content)
  }
  const add = (event: ChatStreamEvent) => {
    const text = texts.get(event.messageId) ?? ''
    if (event.type === 'delta') texts.set(event.messageId, text + event.delta)
    if (event.type === 'content-snapshot') texts.set(event.messageId, event.content)
    if (event.type !== 'assistant-chunk') return
    texts.set(event.previousMessageId, event.content || texts.get(event.previousMessageId) || '')
    texts.set(event.messageId, text)
  }
  client.onSessionUpdated((session) => session.id === sessionId && take(session.messages))
  client.onChatStream((event) => event.sessionId === sessionId && add(event))
  return texts
}

async function repliesOnServer(serverSessionId: string): Promise<Map<string, string>> {
  const { data } = await otherDevice.send('GET', `/api/chat/sessions/${serverSessionId}`)
  const { messages } = data as { messages: { id: string; role: string; content: string }[] }
  return new Map(
    messages.flatMap(({ id, role, content }) => (role === 'user' ? [] : [[id, content]])),
  )
}

const PLAYS: { text: string; prefs?: ChatPrefsPatch }[] = [
  { text: '/play markdown' },
  { text: '/play think' },
  { text: '/play tools', prefs: { narrationPolicy: 'discard' } },
  { text: '/play tools', prefs: { responseMode: 'high-responsiveness' } },
]

test.each(Array.from({ length: 12 }, (_, seed) => seed))(
  'a reply whose stream breaks at random places ends with the text of the server, seed %i',
  async (seed) => {
    const random = randomNumbers(seed + 1)
    const warnings = vi.mocked(console.warn).mockClear().mock.calls
    for (const { text, prefs } of PLAYS) {
      const { id, serverSessionId = '' } = await client.createSession({ cloudChat: true })
      if (prefs) await client.setSessionChatPrefs(id, prefs)
      const shown = watchReplies(id)
      for (let cuts = 0; cuts < 6; cuts++) {
        server.faults.add({
          path: '/api/chat/turns/',
          dropAfterBytes: 250 + Math.floor(random() * 6000),
          delayMs: Math.floor(random() * 20),
        })
      }
      // Meanwhile the app asks how the chat stands, and gets answers that are out of date.
      const path = `/api/chat/sessions/${serverSessionId}`
      const answerAtOnce = delayAnswers(path, () => random() * 60)
      const asking = setInterval(() => {
        void (random() < 0.5 ? client.pollCloudSession(id) : client._refreshCloudSession(id))
      }, 15)
      await client.sendChat({ sessionId: id, content: text })
      await expect.poll(() => client.isSessionTurnActive(id), { timeout: 20_000 }).toBe(false)
      clearInterval(asking)
      answerAtOnce()
      const expected = await repliesOnServer(serverSessionId)
      const held = client.getSessionSync(id)?.messages.filter(({ role }) => role === 'assistant')
      expect(new Map(held?.map((reply) => [reply.id, reply.content]))).toEqual(expected)
      expect(shown).toEqual(expected)
    }
    const breaks = warnings.filter(([text]) => text === '[CloudChat] SSE error:')
    expect(breaks.length).toBeGreaterThan(PLAYS.length)
  },
  60_000,
)
