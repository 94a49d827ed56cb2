import { useCallback } from 'react'
import type { ChatScreenCore } from '../state/chat-screen-core'

/** Adds the page before the oldest message of the open chat; the list keeps what the user reads. */
export function useOlderPages({ client, store, takeOver }: ChatScreenCore): () => Promise<void> {
  return useCallback(async () => {
    const { selectedId, loadingOlderId } = store.get()
    if (!selectedId || loadingOlderId) return
    store.set({ loadingOlderId: selectedId })
    try {
      const chat = await client.loadOlderMessages(selectedId)
      if (chat) takeOver(chat)
    } catch (error) {
      console.warn('[transcript] load older failed:', error)
    } finally {
      store.set({ loadingOlderId: null })
    }
  }, [client, store, takeOver])
}
