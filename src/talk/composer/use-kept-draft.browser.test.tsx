import { beforeEach, expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import type { UserRecord } from '@/client/account/auth-records'
import { createStore } from '@/foundation/state/store'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { EMPTY_COMPOSER } from './composer-state'
import { useKeptDraft } from './use-kept-draft'

const IMAGES = [{ mimeType: 'image/png', base64: 'AA==' }]

beforeEach(() => setHost(createMemoryHost()))

async function openScreen(id: string, place: 'chat' | 'computer' = 'chat') {
  const store = createStore(EMPTY_COMPOSER)
  const { unmount } = await renderHook(() => useKeptDraft(store, place, { id } as UserRecord))
  return { store, close: unmount }
}

test('a draft waits for its account, with its pictures', async () => {
  const draft = 'As the last version kept it'
  localStorage.setItem('orbel.mobile.chat.draft__mei', draft)
  const first = await openScreen('mei')
  await expect.poll(() => first.store.get().draft).toBe(draft)
  first.store.set({ images: IMAGES })
  await first.close()

  const others = [await openScreen('jo'), await openScreen('mei', 'computer')]
  const again = await openScreen('mei')
  await expect.poll(() => again.store.get()).toMatchObject({ draft, images: IMAGES })
  expect(others.map(({ store }) => store.get().draft)).toEqual(['', ''])
})

test('what is understood when its screen has gone stands in the next one, whose words then count', async () => {
  const first = await openScreen('ann')
  await first.close()
  first.store.set({ draft: 'Buy milk' })

  const second = await openScreen('ann')
  await expect.poll(() => second.store.get().draft).toBe('Buy milk')
  second.store.set({ draft: 'Buy tea' })
  first.store.set({ draft: '' })
  await second.close()
  const third = await openScreen('ann')
  await expect.poll(() => third.store.get().draft).toBe('Buy tea')
})
