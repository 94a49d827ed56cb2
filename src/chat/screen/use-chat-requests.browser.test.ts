import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { createStore } from '@/foundation/state/store'
import { type ComposerStore, EMPTY_COMPOSER } from '@/talk/composer/composer-state'
import type { Composer } from '@/talk/composer/use-composer'
import { chatOf, testScreen } from '../state/test-core'
import { useComposerSeed } from './use-chat-requests'

test('a suggested text stands once, below what the user has begun to write', async () => {
  const { core } = testScreen([chatOf('c1', [])])
  const store: ComposerStore = createStore({ ...EMPTY_COMPOSER, draft: 'Half a thought' })
  const composer = { store, openEdit: () => store.set({ mode: 'edit' }) } as Composer
  await renderHook(() => useComposerSeed(core, composer))
  const suggest = async () => {
    store.set({ mode: 'idle' })
    core.go({ chatRequests: [{ kind: 'draft', sessionId: 'c1', text: 'Build me a list' }] })
    await expect.poll(() => store.get().mode).toBe('edit')
  }
  await suggest()
  await suggest()
  expect(store.get().draft).toBe('Half a thought\nBuild me a list')
})
