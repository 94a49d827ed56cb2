import { useEffect } from 'react'
import { networkStatus } from '@/foundation/network/network-status'
import { useStore } from '@/foundation/state/store'
import { trimDisplayUrlCache } from '@/talk/images/display-url-cache'
import { flushChatOpenMetric } from '../open-timing/chat-open-metrics'
import type { ChatScreenCore } from '../state/chat-screen-core'

const KEPT_IMAGES = 8

/** Gives back what only an open chat needs, when the user goes from it to the chat home. */
export function useLeavingChat({ client, store }: ChatScreenCore): void {
  const inChat = useStore(store, (state) => state.inChat)
  useEffect(() => {
    if (!inChat) return
    return () => {
      flushChatOpenMetric()
      client.releaseMemoryPressure('leave-chat')
      trimDisplayUrlCache(KEPT_IMAGES)
      void networkStatus.refresh()
    }
  }, [client, inChat])
}
