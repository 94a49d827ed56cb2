import { useEffect } from 'react'
import { useStore } from '@/foundation/store'
import type { ChatScreenCore } from './chat-screen-core'

/** Gives back what only an open chat needs, when the user goes from it to the chat home. */
export function useLeavingChat({ client, store }: ChatScreenCore): void {
  const inChat = useStore(store, (state) => state.inChat)
  useEffect(() => {
    if (inChat) return () => client.releaseMemoryPressure('leave-chat')
  }, [client, inChat])
}
