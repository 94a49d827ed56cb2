import { expect, test } from 'vitest'
import { createStore } from '@/foundation/state/store'
import { getHost, setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { profileRoot } from '@/vault/accounts/account-storage-layout'
import type { ComputerCore } from '../screen/computer-core'
import { keepOutbox } from './kept-outbox'

test('what waits for a computer is kept in a file, but no key that stands in it', async () => {
  setHost(createMemoryHost())
  const key = `${'sk-'}${'a1B2c3D4e5F6g7H8'.repeat(3)}`
  const outbox = ['Hello', `My key is ${key}`].map((content) => ({ intentId: content, content }))
  const core = { store: createStore({ outbox }) } as unknown as ComputerCore
  const stop = keepOutbox(core, 'ann', () => {})
  const inFile = () => getHost().files.readText(`${profileRoot('ann')}/computer-outbox.json`)
  await expect.poll(() => inFile().catch(() => '')).toContain('Hello')
  expect(await inFile()).not.toContain(key)
  stop()
})
