import { useStore } from '@/foundation/state/store'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { type ChatScreenState, turnOf } from '../state/chat-screen-state'
import type { Attention } from '../state/session-attention'

type SessionLightKind = 'running' | Attention

const LABELS: Record<SessionLightKind, string> = {
  running: 'In progress',
  done: 'Finished (unread)',
  error: 'Finished with error (unread)',
}

/** Whether a chat replies, or how its reply ended while the user was elsewhere. */
export function SessionLight({ core, sessionId }: { core: ChatScreenCore; sessionId: string }) {
  const kind = useStore(core.store, (state) => sessionLightKind(state, sessionId))
  if (!kind) return null
  return (
    <span
      role="img"
      className={`m-session-light is-${kind}`}
      aria-label={LABELS[kind]}
      title={LABELS[kind]}
    />
  )
}

const sessionLightKind = (
  state: ChatScreenState,
  sessionId: string,
): SessionLightKind | undefined =>
  turnOf(state, sessionId) ? 'running' : state.attention[sessionId]
