import { expect, test, vi } from 'vitest'
import type { SessionDetail } from '@/client/chats/session-records'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { ChatPrefsPatch } from '@/foundation/records/session-chat-prefs'
import { SeededRandom } from '@/foundation/values/seeded-random'
import { delayAnswers, shortenWaits, startServerAndClient } from '../test-client'
import { signInTo } from '../test-server'

const { client, server } = await startServerAndClient({ modelPace: 0.02 })
const otherDevice = await signInTo(server)

/** By their ids. */
const repliesIn = (messages: ChatMessage[] = []) =>
  new Map(messages.flatMap(({ id, role, content }) => (role === 'user' ? [] : [[id, content]])))

/** What a screen shows that takes over each session update and adds the events that follow. */
function watchScreen(sessionId: string): () => Map<string, string> {
  let texts = new Map<string, string>()
  client.onSessionUpdated(({ id, messages }) => {
    if (id === sessionId) texts = repliesIn(messages)
  })
  client.onChatStream((event) => {
    if (event.sessionId !== sessionId) return
    const text = texts.get(event.messageId) ?? ''
    if (event.type === 'delta') texts.set(event.messageId, text + event.delta)
    if (event.type === 'content-snapshot') texts.set(event.messageId, event.content)
    if (event.type !== 'assistant-chunk') return
    if (event.content) texts.set(event.previousMessageId, event.content)
    texts.set(event.messageId, text)
  })
  return () => texts
}

const PLAYS: { text: string; prefs?: ChatPrefsPatch }[] = [
  { text: '/play markdown' },
  { text: '/play think' },
  { text: '/play tools', prefs: { narrationPolicy: 'discard' } },
  { text: '/play tools', prefs: { responseMode: 'high-responsiveness' } },
]

/** Meanwhile the app asks how the chat stands, and gets answers that are out of date. */
async function playWithBreaks({ text, prefs }: (typeof PLAYS)[number], random: () => number) {
  const { id, serverSessionId } = await client.createSession({ cloudChat: true })
  if (prefs) await client.setSessionChatPrefs(id, prefs)
  const shown = watchScreen(id)
  for (let cuts = 0; cuts < 6; cuts++) {
    const dropAfterBytes = 250 + Math.floor(random() * 6000)
    server.faults.add({ path: '/api/chat/turns/', dropAfterBytes, delayMs: random() * 20 })
  }
  let unanswered = 0
  const asking = setInterval(async () => {
    // Asked without end, a busy machine would answer later and later, and then nobody.
    if (unanswered > 3) return
    unanswered += 1
    await (random() < 0.5 ? client.pollCloudSession(id) : client.sync.refresh(id))
    unanswered -= 1
  }, 30)
  await client.sendChat({ sessionId: id, content: text })
  await expect.poll(() => client.isSessionTurnActive(id), { timeout: 120_000 }).toBe(false)
  clearInterval(asking)
  const held = repliesIn(client.getSessionSync(id)?.messages)
  const { data } = await otherDevice.send('GET', `/api/chat/sessions/${serverSessionId}`)
  return { held, shown: shown(), expected: repliesIn((data as SessionDetail).messages) }
}

test('a reply whose stream breaks at random places ends with the text of the server', async () => {
  const late = new SeededRandom(0).next
  delayAnswers('/api/chat/sessions/', () => late() * 60)
  // An account has room for three replies.
  shortenWaits(5000, 50)
  // A busy machine may take longer for an answer than the app waits.
  shortenWaits(15_000, 60_000)
  for (let seed = 1; seed <= 6; seed++) {
    const random = new SeededRandom(seed).next
    const played = await Promise.all(PLAYS.map((play) => playWithBreaks(play, random)))
    for (const [index, { held, shown, expected }] of played.entries()) {
      const name = `${PLAYS[index]?.text}, seed ${seed}`
      expect(held, name).toEqual(expected)
      expect(shown, `${name}, on the screen`).toEqual(expected)
    }
  }
  const warnings = vi.mocked(console.warn).mock.calls
  const breaks = warnings.filter(([text]) => text === '[CloudChat] SSE error:')
  expect(breaks.length).toBeGreaterThan(20)
}, 300_000)
