import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import type { UserRecord } from '@/client/account/auth-records'
import { createStore } from '@/foundation/state/store'
import { EMPTY_COMPOSER } from './composer-state'
import { useKeptDraft } from './use-kept-draft'

const IMAGES = [{ mimeType: 'image/png', base64: 'AA==' }]

async function openScreen(id: string, place: 'chat' | 'computer' = 'chat') {
  const store = createStore(EMPTY_COMPOSER)
  const { unmount } = await renderHook(() => useKeptDraft(store, place, { id } as UserRecord))
  return { store, close: unmount }
}

const stored = () => Object.entries(localStorage).filter(([key]) => key.includes('chat.draft'))

test('a draft waits for its account until it is sent', async () => {
  const first = await openScreen('mei')
  first.store.set({ draft: 'Half a thought', images: IMAGES })
  await first.close()
  expect((await openScreen('jo')).store.get().draft).toBe('')
  expect((await openScreen('mei', 'computer')).store.get().draft).toBe('')
  const again = await openScreen('mei')
  expect(again.store.get()).toMatchObject({ draft: 'Half a thought', images: IMAGES })
  expect(stored()).toEqual([['orbel.mobile.chat.draft__mei', 'Half a thought']])
  again.store.set({ draft: '', images: [] })
  expect(stored()).toEqual([])
})

test('a secret stays in memory', async () => {
  const secret = `My key is ${'sk-'}${'a1B2c3D4e5F6g7H8'.repeat(3)}`
  const first = await openScreen('kim')
  first.store.set({ draft: secret })
  await first.close()
  expect(stored()).toEqual([])
  expect((await openScreen('kim')).store.get().draft).toBe(secret)
})
