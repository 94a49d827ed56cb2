import { useEffect, useLayoutEffect } from 'react'
import { useStore } from '@/foundation/store'
import {
  flushChatOpenMetric,
  isChatOpenPending,
  markChatOpenContent,
  markChatOpenNavigated,
} from '../chat-open-metrics'
import { type ChatScreenCore, shownChat } from './chat-screen-core'
import { displayMessages } from './displayed-messages'

/** Tells the measurement of a chat that the user opens what the screen shows of it. */
export function useOpenTiming({ client, store }: ChatScreenCore, orbelId: string | null): void {
  const openId = useStore(store, ({ inChat, selectedId }) => (inChat ? selectedId : null))
  const chat = useStore(store, shownChat)
  const load = useStore(store, (state) => state.load)

  // Before what it reports is painted.
  useLayoutEffect(() => {
    if (!openId || !isChatOpenPending(openId)) return
    const stored = client.getSessionSync(openId)
    markChatOpenNavigated(openId, {
      sessionKind: (stored ?? chat)?.cloudChat ? 'cloud' : 'local',
      orbelHome: orbelId !== null,
      cachedMessageCount: stored?.messages.length ?? 0,
    })
    if (load.status === 'loading') return
    if (load.status === 'network') {
      markChatOpenContent(openId, 'error', 0)
    } else if (chat) {
      const count = displayMessages(chat, store.get().chatSettings, undefined).length
      markChatOpenContent(openId, count > 0 ? 'content' : 'empty', count)
    }
  }, [openId, chat, load, orbelId, client, store])

  const inChat = openId !== null
  useEffect(() => {
    if (inChat) return flushChatOpenMetric
  }, [inChat])
}
