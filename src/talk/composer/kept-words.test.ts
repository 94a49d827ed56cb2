import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { stubLocalStorage } from '@/foundation/state/local-store.stub'
import { createStore } from '@/foundation/state/store'
import { killAfter } from '@/platform/files/files.killed'
import { createMemoryFiles } from '@/platform/files/files.memory'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { type Draft, KeptWords } from './kept-words'

const wordsOf = (text: string) => ({ text, sentAt: '2026-01-01T00:00:00Z' })

let local: Map<string, string>

beforeEach(() => {
  local = stubLocalStorage()
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/** What the next start finds. */
async function restart() {
  const kept = new KeptWords('chat', 'mei')
  const composer = createStore<Draft<string>>({ draft: '', images: [] })
  kept.follow(composer)
  const returned: string[] = []
  await kept.returnLeftOver(async ({ text }) => returned.push(text) > 0)
  return { kept, composer, returned }
}

test('a kill at any moment of a send leaves the words once, until their chat is saved', async () => {
  const found: string[] = []
  for (let steps = 0; steps <= 3; steps++) {
    const files = createMemoryFiles()
    setHost(createMemoryHost({ files }))
    const before = await restart()
    before.composer.set({ draft: 'Hello' })
    before.kept.keepAtOnce()

    setHost(createMemoryHost({ files: killAfter(steps, files) }))
    const { kept, composer } = await restart()
    const words = wordsOf('Hello')
    await kept.send(words, '')
    composer.set({ draft: 'And' })
    await kept.moveTo(words, { sessionId: 'chat' })
    kept.forget(words)
    await kept.moveTo(words, { sessionId: 'chat' })

    setHost(createMemoryHost({ files }))
    const { composer: after, returned } = await restart()
    found.push([...returned, after.get().draft].join('|'))
  }
  expect(found).toEqual(['Hello', 'Hello|', 'Hello|And', 'And'])
})

test('what was done last counts, whether the page was closed or the browser killed', async () => {
  setHost(createMemoryHost())
  const { kept, composer } = await restart()
  composer.set({ draft: 'Closed' })
  kept.keepAtOnce()
  const atClose = [...local]
  const again = await restart()
  expect(again.composer.get().draft).toBe('Closed')
  await again.kept.send(wordsOf('On its way'), 'Killed')
  expect(local.size).toBe(0)

  // A killed browser has its local storage as it was a minute ago.
  for (const [key, value] of atClose) local.set(key, value)
  expect(await restart()).toMatchObject({ returned: ['On its way'] })
  expect((await restart()).composer.get().draft).toBe('Killed')
})

test('a tab that wakes up leaves alone what another has kept since', async () => {
  setHost(createMemoryHost())
  const asleep = await restart()
  asleep.composer.set({ draft: 'Of yesterday' })
  asleep.kept.keepAtOnce()
  const { kept, composer } = await restart()
  composer.set({ draft: 'Of today' })
  kept.keepAtOnce()
  asleep.kept.keepAtOnce()
  expect((await restart()).composer.get().draft).toBe('Of today')

  // It takes keys until it sees that it has to begin anew.
  asleep.composer.set({ draft: 'Of yesterday and' })
  vi.stubGlobal('document', { body: { inert: true } })
  asleep.kept.keepAtOnce()
  expect((await restart()).composer.get().draft).toBe('Of today')
})

test('a storage that does not answer holds up no message', async () => {
  const files = createMemoryFiles()
  setHost(createMemoryHost({ files: { ...files, write: () => new Promise(() => {}) } }))
  const { kept } = await restart()
  vi.useFakeTimers()
  const sending = kept.send(wordsOf('Hello'), '')
  await vi.advanceTimersByTimeAsync(2000)
  await sending
})

test('words come back before a newer draft unless their chat has them, and a secret not at all', async () => {
  setHost(createMemoryHost())
  const secret = `My key is ${'sk-'}${'a1B2c3D4e5F6g7H8'.repeat(3)}`
  const { kept } = await restart()
  await kept.send(wordsOf('One'), '')
  await kept.send(wordsOf(secret), '')
  await kept.send(wordsOf('Two'), 'Three')

  const next = new KeptWords('chat', 'mei')
  const composer = createStore<Draft<string>>({ draft: 'typed at once', images: [] })
  next.follow(composer)
  await next.returnLeftOver(async ({ text }) => text === 'One')
  expect(composer.get().draft).toBe('Two\nThree\ntyped at once')
})

test('what could not be sent goes before what was written since, also while no screen shows it', async () => {
  setHost(createMemoryHost())
  const { kept, composer } = await restart()
  composer.set({ draft: 'Later', images: ['b'] })
  kept.giveBack('First', ['a'])
  expect(composer.get()).toEqual({ draft: 'First\nLater', images: ['a', 'b'] })

  const away = new KeptWords('chat', 'jo')
  // Of a chat that is gone, before the file is read.
  away.giveBack('Unsent')
  const words = wordsOf('On a failing line')
  await away.send(words, 'Unsent')
  away.giveBack(words.text, ['a'], words)
  const next = createStore<Draft<string>>({ draft: '', images: [] })
  away.follow(next)
  await expect.poll(next.get).toEqual({ draft: `${words.text}\nUnsent`, images: ['a'] })
})
