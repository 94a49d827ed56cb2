import type { ChatScreenState } from '../state/chat-screen-state'
import type { Attention } from '../state/session-attention'

export type SessionLightKind = 'running' | Attention

/** Whether a chat replies, or how its reply ended while the user was elsewhere. */
export const sessionLightKind = (
  { streamingBySession, attention }: Pick<ChatScreenState, 'streamingBySession' | 'attention'>,
  sessionId: string,
): SessionLightKind | undefined =>
  sessionId in streamingBySession ? 'running' : attention[sessionId]
