import { useCallback, useEffect, useLayoutEffect, useState } from 'react'
import { CloudChatApiError } from '@/api/chat/cloud-chat-records'
import { isGoneStatus } from '@/foundation/network/network-errors'
import { useRetryOnline } from '@/foundation/network/network-return'
import { useStore } from '@/foundation/state/store'
import { markChatOpenLoaded } from '../open-timing/chat-open-metrics'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { holdsHistory, type OpenChatLoadState, openChatId } from '../state/chat-screen-state'

/** As long as a flick may run on. */
const REST_AFTER_FAILURE_MS = 2000

/** Loads the chat that the user opens, and keeps the screen's copy in step with the client's. */
export function useOpenChat(core: ChatScreenCore): { retryLoad: () => void } {
  const { client, store } = core
  const openId = useStore(store, openChatId)
  const [opened, setOpened] = useState({ openId, retries: 0 })
  if (opened.openId !== openId) setOpened({ openId, retries: 0 })

  // Before the screen is painted, so that a chat that the device holds opens at once.
  useLayoutEffect(() => {
    if (openId) showStored(core, openId)
    else store.set(({ newChat }) => ({ openChat: newChat, load: { status: 'idle' } }))
  }, [core, openId, store])

  useEffect(() => {
    if (!openId) return
    let isWanted = true
    const startedAt = performance.now()
    const note = (isLoaded: boolean) =>
      markChatOpenLoaded(openId, performance.now() - startedAt, isLoaded)
    core.setSessionAttention(openId, null)
    client.getSession(openId, { forceRefresh: opened.retries > 0 }).then(
      (chat) => {
        note(true)
        if (!isWanted) return
        core.takeOver(chat)
        store.set({ load: { status: 'idle' } })
      },
      (error) => {
        note(false)
        if (isWanted) handleLoadFailure(core, openId, error)
      },
    )
    return () => {
      isWanted = false
    }
  }, [client, core, openId, opened.retries, store])

  useEffect(
    () =>
      client.onSessionUpdated((chat) => {
        if (store.get().openChat?.id === chat.id) core.takeOver(chat)
      }),
    [client, core, store],
  )

  const retryLoad = useCallback(() => {
    const { selectedId } = store.get()
    if (!selectedId) return
    store.set({ load: { status: 'loading', sessionId: selectedId } })
    setOpened(({ openId, retries }) => ({ openId, retries: retries + 1 }))
  }, [store])
  const isCutOff = useStore(store, (state) => state.load.status === 'network')
  useRetryOnline(isCutOff, retryLoad)

  return { retryLoad }
}

function showStored(core: ChatScreenCore, sessionId: string): void {
  const stored = core.client.getSessionSync(sessionId)
  if (stored) core.takeOver(stored)
  const isNew = sessionId in core.store.get().askedTurns
  const isLoading = stored ? stored.cloudChat && !holdsHistory(stored) && !isNew : true
  const load: OpenChatLoadState = isLoading ? { status: 'loading', sessionId } : { status: 'idle' }
  core.store.set({ load })
}

function handleLoadFailure(core: ChatScreenCore, sessionId: string, error: unknown): void {
  const { client, store } = core
  if (error instanceof CloudChatApiError && isGoneStatus(error.status)) {
    core.go({ selectedId: null, inChat: false })
    return
  }
  const stored = client.getSessionSync(sessionId)
  if (stored) core.takeOver(stored)
  if (!stored || !holdsHistory(stored)) store.set({ load: { status: 'network', sessionId } })
}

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
      // Near the oldest message, the list asks with each frame in which it moves.
      await new Promise((resolve) => setTimeout(resolve, REST_AFTER_FAILURE_MS))
    } finally {
      store.set({ loadingOlderId: null })
    }
  }, [client, store, takeOver])
}
