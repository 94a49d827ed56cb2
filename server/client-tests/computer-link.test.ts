import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, expect, test, vi } from 'vitest'
import type { HarnessMessage } from '@/computer/link/harness-records'
import { SeededRandom } from '@/foundation/values/seeded-random'
import { signIn, startTestClient } from '../test-client'
import { startTestServer } from '../test-server'
import { ComputerPhone } from './computer-test-phone'

const server = await startTestServer({ modelPace: 0.02 })
const client = await startTestClient()
await signIn(client, server)

// A second of the link's own patience takes 25 ms here.
const wait = setTimeout
vi.spyOn(globalThis, 'setTimeout').mockImplementation(((run: () => void, ms = 0, ...more: []) =>
  wait(run, ms >= 1500 ? ms / 40 : ms, ...more)) as typeof wait)
afterAll(async () => {
  vi.restoreAllMocks()
  await server.stop()
})

const rowsOf = (messages: HarnessMessage[] = []) =>
  messages.map(({ id, content, turnOutcome, toolExecutions = [] }) => {
    return { id, content, turnOutcome, tools: toolExecutions.map(({ status }) => status) }
  })

/** Answers whatever the computer asks, a moment after it shows; what did not arrive shows again. */
function answerPrompts({ chat }: ComputerPhone, random: () => number) {
  const { harness, store } = chat.core
  const respond = vi.spyOn(harness, 'respondPrompt')
  let shown: object | null = null
  const stop = store.subscribe(() => {
    const { permission, question } = store.get()
    const prompt = permission?.request ?? question
    if (prompt === shown) return
    shown = prompt
    if (!prompt) return
    wait(() => {
      if (store.get().permission) chat.prompts.answerPermission(random() < 0.5 ? 'allow' : 'deny')
      else chat.prompts.answerQuestion(null)
    }, random() * 30)
  })
  /** Those that have arrived. */
  const answered = async () => {
    const ends = await Promise.allSettled(respond.mock.results.map(({ value }) => value))
    return respond.mock.calls.flatMap(([{ requestId }], index) =>
      ends[index]?.status === 'fulfilled' ? requestId : [],
    )
  }
  return { answered, stop }
}

async function writeInBadConditions(phone: ComputerPhone, other: ComputerPhone, seed: number) {
  const random = new SeededRandom(seed).next
  const { core, sending } = phone.chat
  const prompts = answerPrompts(phone, random)
  const written: string[] = []
  const write = (by: ComputerPhone, play = '') => {
    const text = `${play} ${seed}.${written.length}`.trim()
    written.push(text)
    by.chat.core.composer.set({ draft: text })
    void by.chat.sending.sendDraft()
  }
  let isAway = false
  const steps = [
    () => core.composer.get().draft || write(phone),
    () => core.composer.get().draft || write(phone, '/play ask'),
    () => core.composer.get().draft || write(phone, '/play permission'),
    () => other.chat.core.composer.get().draft || write(other),
    () => sending.sendDraft(),
    () => phone.atDesk({ do: 'cut' }),
    () => phone.atDesk({ do: 'delay', type: 'turn.submit', delayMs: random() * 800 }),
    () => phone.atDesk({ do: 'delay', type: 'session.open', delayMs: random() * 300 }),
    () => phone.atDesk({ do: 'delay', type: 'host.bind', delayMs: random() * 1000 }),
    () => phone.atDesk({ do: random() < 0.4 ? 'offline' : 'online' }),
    () => {
      if (isAway) phone.takeUp()
      else phone.putAway()
      isAway = !isAway
    },
  ]
  for (let count = 0; count < 30; count++) {
    void steps[Math.floor(random() * steps.length)]?.()
    await delay(random() * 60)
  }
  await phone.atDesk({ do: 'online' })
  if (isAway) phone.takeUp()
  for (const one of [phone, other]) {
    await vi.waitFor(
      () => {
        const { draft } = one.chat.core.composer.get()
        if (draft) void one.chat.sending.sendDraft()
        expect({ draft, outbox: one.state.outbox }).toEqual({ draft: '', outbox: [] })
      },
      { timeout: 60_000, interval: 200 },
    )
  }
  return { written, prompts }
}

test('a message waits until a computer that answered too late is bound', async () => {
  const phone = new ComputerPhone(client)
  await phone.openTask('empty')
  await phone.atDesk({ do: 'delay', type: 'host.bind', delayMs: 1000 })
  await phone.cutLine()
  await phone.until(({ isLinkLost }) => !isLinkLost)
  void phone.send('Hello')
  await phone.until(({ outbox }) => outbox.length > 0)
  await phone.untilIdle()
  expect(phone.lastReply?.turnOutcome).toBe('complete')
  phone.end()
})

test('through every loss of the line, the phone ends with what the computer holds', async () => {
  for (let seed = 1; seed <= 5; seed++) {
    const phone = new ComputerPhone(client)
    const other = new ComputerPhone(client, 'other')
    await phone.until(({ hosts }) => hosts.length > 0)
    await phone.chat.bindHost('studio')
    // On a busy machine the link may lose patience with the answer.
    while (!phone.state.view) await phone.chat.create()
    const { id } = phone.state.view.session
    while (!other.state.view) await other.openTask(id)
    const { written, prompts } = await writeInBadConditions(phone, other, seed)

    const run = `seed ${seed}`
    await vi.waitFor(
      async () => {
        const { messages } = await phone.record(id)
        expect(messages.at(-1)?.turnOutcome).toBeDefined()
        expect(rowsOf(phone.state.view?.messages), run).toEqual(rowsOf(messages))
      },
      { timeout: 60_000, interval: 200 },
    )
    const { messages } = await phone.record(id)
    // Two texts that came back to the composer go out as one.
    const sent = messages.flatMap(({ role, content }) =>
      role === 'user' ? content.split('\n') : [],
    )
    expect(sent.toSorted(), run).toEqual(written.toSorted())
    prompts.stop()
    const answered = await prompts.answered()
    expect(new Set(answered).size, run).toBe(answered.length)
    phone.end()
    other.end()
  }
}, 200_000)
