import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, expect, test } from 'vitest'
import type { SessionDetail } from '@/client/chats/session-records'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { SeededRandom } from '@/foundation/values/seeded-random'
import { shortenWaits, startServerAndClient } from '../test-client'
import { signInTo } from '../test-server'

const { client, server } = await startServerAndClient({ modelPace: 0.01 })
const otherDevice = await signInTo(server, { deviceId: 'other' })
afterAll(shortenWaits(5000, 20))

const TEXTS = ['Hello', '/play tools', '/play secret', '/play error quota']

/** Both write, stop and rewind in one chat at any moment; much of it is refused. */
async function writeTogether({ id, serverSessionId }: SessionDetail, random: () => number) {
  const path = `/api/chat/sessions/${serverSessionId}`
  const pick = <T>(items: T[]) => items[Math.floor(random() * items.length)]!
  const text = () => pick(TEXTS)
  const anyMessage = () => pick(client.getSessionSync(id)!.messages).id
  const steps: (() => Promise<unknown>)[] = [
    () => client.sendChat({ sessionId: id, content: text() }),
    () => client.sendChat({ sessionId: id, content: text() }),
    () => client.stopChat({ sessionId: id }),
    () => client.getSession(id),
    () => otherDevice.send('POST', `${path}/turns`, { content: text() }),
    async () => otherDevice.send('POST', `${path}/rewind`, { userMessageId: anyMessage() }),
  ]
  const underWay: Promise<unknown>[] = []
  for (let count = 0; count < 20; count++) {
    underWay.push(pick(steps)().catch(() => undefined))
    await delay(random() * 40)
  }
  await Promise.all(underWay)

  const onServer = async () => (await otherDevice.send('GET', path)).data as SessionDetail
  await expect.poll(onServer).toMatchObject({ activeTurn: null })
  await expect.poll(() => client.isSessionTurnActive(id)).toBe(false)
  // The end of a reply asks for the list as well, and marks the chat by it.
  await client.registry.ensureFresh(true)
  return { here: (await client.getSession(id)).messages, there: (await onServer()).messages }
}

const rowsOf = (messages: ChatMessage[]) =>
  messages
    .filter(({ clientDelivery }) => !clientDelivery)
    .map(({ id, content, turnOutcome, interactions: cards = [] }) => {
      return { id, content, turnOutcome, cards: cards.map(({ status }) => status) }
    })

test('two devices that use one chat at the same time end with the same messages', async () => {
  for (let seed = 1; seed <= 10; seed++) {
    const chat = await client.createSession({ cloudChat: true })
    const { here, there } = await writeTogether(chat, new SeededRandom(seed).next)
    expect(rowsOf(here), `seed ${seed}`).toEqual(rowsOf(there))
  }
}, 180_000)
