import type { ChatScreenState } from '../state/chat-screen-state'
import type { Attention } from '../state/session-attention'

const LABELS: Record<SessionLightKind, string> = {
  running: 'In progress',
  done: 'Finished (unread)',
  error: 'Finished with error (unread)',
}

export function SessionLight({ kind }: { kind?: SessionLightKind }) {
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

export type SessionLightKind = 'running' | Attention

/** Whether a chat replies, or how its reply ended while the user was elsewhere. */
export const sessionLightKind = (
  { streamingBySession, attention }: Pick<ChatScreenState, 'streamingBySession' | 'attention'>,
  sessionId: string,
): SessionLightKind | undefined =>
  sessionId in streamingBySession ? 'running' : attention[sessionId]
