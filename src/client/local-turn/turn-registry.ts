import type { Unsubscribe } from '@/foundation/listeners'
import type { ChatStreamEvent } from '@/foundation/records/chat-records'

/** One running local turn. What it ends with an old token does nothing. */
export interface LocalTurnToken {
  sessionId: string
  streamId: string
  abort: AbortController
  /** What a stop asked for; absent while nobody stopped the turn. */
  askedOutcome?: 'stopped' | 'interrupted'
}

import { notBuilt } from '../not-built'

export interface TurnRegistryMembers {
  isSessionTurnActive(sessionId: string): boolean
  onChatStream(listener: (event: ChatStreamEvent) => void): Unsubscribe
  _emitChatStream(event: ChatStreamEvent): void
  /** Null when a turn already runs in the chat. */
  _enterLocalTurn(sessionId: string, streamId: string): LocalTurnToken | null
  /** False when the turn had ended before. */
  _leaveLocalTurn(token: LocalTurnToken): boolean
  _localTurnOf(sessionId: string): LocalTurnToken | undefined
  /** Stops what the leaving account still has running on this device. */
  _endAccountWork(): Promise<void>
}

export function turnRegistryMembers(): TurnRegistryMembers {
  return notBuilt<TurnRegistryMembers>(
    'isSessionTurnActive',
    'onChatStream',
    '_emitChatStream',
    '_enterLocalTurn',
    '_leaveLocalTurn',
    '_localTurnOf',
    '_endAccountWork',
  )
}
