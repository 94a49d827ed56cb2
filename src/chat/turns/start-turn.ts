import type { RunningTurn } from '@/client/turns/running-turns'
import type { ChatScreenCore } from '../state/chat-screen-core'

/** Shows a chat as replying from the user's tap on, then what the client made of it. */
export async function startTurn(
  { client, store, bottomRequests, isViewingSession, markAsked, takeOver }: ChatScreenCore,
  sessionId: string,
  start: () => Promise<unknown>,
  turn: RunningTurn = { phase: 'running' },
): Promise<void> {
  if (isViewingSession(sessionId)) bottomRequests.notify()
  markAsked(sessionId, turn)
  try {
    await start()
  } finally {
    // One that was stopped may end after the next one has begun.
    if (store.get().askedTurns[sessionId] === turn) markAsked(sessionId, null)
    // Also where it failed: as far as it came, the client may have changed the chat.
    const chat = client.getSessionSync(sessionId)
    if (chat) takeOver(chat)
  }
}
