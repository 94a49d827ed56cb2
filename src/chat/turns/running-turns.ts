import { useEffect } from 'react'
import type { SendChatResult } from '@/client/turns/send-chat'
import { useStore } from '@/foundation/state/store'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { beginTurn, endTurn } from '../state/turn-state'

/** Shows a chat as replying exactly when the client says that its turn runs. */
export function followClientTurn(core: ChatScreenCore, sessionId: string): void {
  const { client, store, startingTurns } = core
  if (startingTurns.has(sessionId)) return
  if (!client.isSessionTurnActive(sessionId)) store.set((turns) => endTurn(turns, sessionId))
  else if (!(sessionId in store.get().streamingBySession)) {
    store.set((turns) => beginTurn(turns, sessionId))
  }
}

/** Shows a chat as replying from the user's tap on, then what the client made of it. */
export async function startTurn(
  core: ChatScreenCore,
  sessionId: string,
  start: () => Promise<SendChatResult>,
  replyId?: string,
): Promise<void> {
  const { client, store, startingTurns } = core
  startingTurns.add(sessionId)
  core.bottomRequests.notify()
  try {
    store.set((turns) => beginTurn(turns, sessionId, replyId))
    const { session, assistantMessageId } = await start()
    // The turn may have ended before this answer came.
    const isRunning =
      sessionId in store.get().streamingBySession || client.isSessionTurnActive(sessionId)
    if (isRunning) {
      store.set((turns) => beginTurn(turns, sessionId, assistantMessageId || undefined))
    }
    core.takeOver(session)
    startingTurns.delete(sessionId)
  } catch (error) {
    startingTurns.delete(sessionId)
    // As far as it came, the client may have changed the chat.
    const chat = client.getSessionSync(sessionId)
    if (chat) core.takeOver(chat)
    followClientTurn(core, sessionId)
    throw error
  }
}

/** The client lists the chats that reply, also those whose turn began or ended without an event. */
export function useRunningTurns(core: ChatScreenCore): void {
  const runningIds = useStore(core.client.sessionList, (list) => list.activeChatSessionIds)
  useEffect(() => {
    const { streamingBySession, preparingBySession } = core.store.get()
    const shown = Object.keys({ ...streamingBySession, ...preparingBySession })
    for (const id of new Set([...runningIds, ...shown])) {
      followClientTurn(core, id)
    }
  }, [core, runningIds])
}
