import { useEffect, useSyncExternalStore } from 'react'
import { useStore } from '@/foundation/state/store'
import type { ChatScreenCore } from '../state/chat-screen-core'

/** Tells the server that the user has read what arrives in the chat on screen. */
export function useReadMarks(core: ChatScreenCore): void {
  const { client, store } = core
  const isPageVisible = useSyncExternalStore(subscribeToVisibility, () => !document.hidden)
  const openId = useStore(store, ({ inChat, selectedId }) => (inChat ? selectedId : null))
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
