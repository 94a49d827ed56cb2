import { expect, test } from 'vitest'
import { createStore } from '@/foundation/state/store'
import { getHost, setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { profileRoot } from '@/vault/accounts/account-storage-layout'
import type { ComputerCore } from '../screen/computer-core'
import { keepOutbox } from './kept-outbox'
import type { OutgoingTurn } from './outbox'

test('what waits for a computer is kept in a file, but no key that stands in it', async () => {
  setHost(createMemoryHost())
  const key = `${'sk-'}${'a1B2c3D4e5F6g7H8'.repeat(3)}`
  const outbox = ['Hello', `My key is ${key}`].map((content) => ({ intentId: content, content }))
  const core = { store: createStore({ outbox }) } as unknown as ComputerCore
  keepOutbox(core, 'ann', () => {})
  const inFile = () => getHost().files.readText(`${profileRoot('ann')}/computer-outbox.json`)
  await expect.poll(() => inFile().catch(() => '')).toContain('Hello')
  expect(await inFile()).not.toContain(key)
})

test('what is sent when its screen has gone waits for the next one, which then counts alone', async () => {
  setHost(createMemoryHost())
  const openScreen = async () => {
    const store = createStore<{ outbox: OutgoingTurn[] }>({ outbox: [] })
    const put = (...texts: string[]) =>
      store.set({ outbox: texts.map((content) => ({ content }) as OutgoingTurn) })
    const left = await new Promise<OutgoingTurn[]>((resolve) =>
      keepOutbox({ store } as unknown as ComputerCore, 'jo', resolve),
    )
    return { put, left: left.map(({ content }) => content) }
  }
  const first = await openScreen()
  first.put('Hello')
  const second = await openScreen()
  expect(second.left).toEqual(['Hello'])
  second.put('Hello', 'And tea?')
  first.put()
  expect((await openScreen()).left).toEqual(['Hello', 'And tea?'])
})
