/*
 * Reports what the chat screen shows to the open-time measurement. One effect reads the store when
 * it starts and at each change the store announces, and passes on nothing unless a chat is
 * selected, in view and still pending. Navigation is marked first, then an error or the displayed
 * messages.
 */
import { useEffect } from 'react'
import type { KnownOrbels } from '@/client/orbels/orbel-roster'
import { useLatest } from '@/foundation/async/use-latest'
import { orbelIdOfChat } from '../state/chat-orbel'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { shownChat } from '../state/chat-screen-state'
import { displayMessages } from '../state/displayed-messages'
import { isChatOpenPending, markChatOpenContent, markChatOpenNavigated } from './chat-open-metrics'

/** Tells the measurement of a chat that the user opens what the screen shows of it. */
export function useOpenTiming({ client, store }: ChatScreenCore, known: KnownOrbels): void {
  const latestKnown = useLatest(known)
  useEffect(() => {
    const report = () => {
      const state = store.get()
      const { selectedId: openId, inChat, load } = state
      if (!openId || !inChat || !isChatOpenPending(openId)) return
      const shown = shownChat(state)
      // The stored chat wins over the shown one, but the cached count comes from the stored one
      // alone, so a chat without a stored copy counts 0.
      const stored = client.getSessionSync(openId)
      const chat = stored ?? shown
      markChatOpenNavigated(openId, {
        sessionKind: chat?.cloudChat ? 'cloud' : 'local',
        orbelHome: orbelIdOfChat(chat, latestKnown.current) !== null,
        cachedMessageCount: stored?.messages.length ?? 0,
      })
      if (load.status === 'network') {
        markChatOpenContent(openId, 'error', 0)
      } else if (load.status === 'idle' && shown) {
        // Counts displayed messages, not stored ones: a chat whose messages are all filtered out
        // is reported as 'empty'.
        const count = displayMessages(shown, client.chatSettings.get(), undefined).length
        markChatOpenContent(openId, count > 0 ? 'content' : 'empty', count)
      }
    }
    report()
    return store.subscribe(report)
  }, [client, latestKnown, store])
}
