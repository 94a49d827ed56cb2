import { useEffect, useSyncExternalStore } from 'react'
import type { KnownOrbels } from '@/client/orbels/orbel-roster'
import { useStore } from '@/foundation/state/store'
import { orbelIdOfChat } from '../state/chat-orbel'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { openChatId, shownChat } from '../state/chat-screen-state'

/** Tells the client which chat is open. Returns the orbel whose chat it is. */
export function useOpenChatReports(core: ChatScreenCore, known: KnownOrbels): string | null {
  const { client, store } = core
  const openId = useStore(store, openChatId)
  const orbelId = useStore(store, (state) => orbelIdOfChat(shownChat(state), known))

  useEffect(() => client.setFocusedCloudSessionId(openId), [client, openId])
  // Signing out takes the screen away with its chat open, which the client would go on asking after.
  useEffect(() => () => client.setFocusedCloudSessionId(null), [client])
  return orbelId
}

/** Tells the server that the user has read what arrives in the chat on screen. */
export function useReadMarks(core: ChatScreenCore): void {
  const { client, store } = core
  const isPageVisible = useSyncExternalStore(subscribeToVisibility, () => !document.hidden)
  const openId = useStore(store, openChatId)
  const readId = isPageVisible ? openId : null
  const newest = useStore(client.sessionList, ({ sessions }) => {
    const open = sessions?.find(({ id }) => id === readId)
    return open?.hasUnread ? open.lastOrdinal : undefined
  })

  useEffect(() => {
    if (!readId) return
    const markRead = () => void client.markCloudSessionRead(readId).catch(() => undefined)
    if (newest !== undefined) markRead()
    // The list of chats tells of a reply only later, when the user may have left the chat.
    return client.onChatStream(({ type, sessionId }) => {
      if (type === 'done' && sessionId === readId) markRead()
    })
  }, [client, newest, readId])
}

function subscribeToVisibility(onChange: () => void): () => void {
  document.addEventListener('visibilitychange', onChange)
  return () => document.removeEventListener('visibilitychange', onChange)
}
