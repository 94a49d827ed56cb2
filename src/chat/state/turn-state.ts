import type { ChatStreamEvent } from '@/foundation/records/chat-records'

/** Maps by local session id. A chat without entries is idle. */
export interface ChatTurnUiState {
  /** The reply that a running turn writes; "pending" until its id is known. Test by presence. */
  streamingBySession: Readonly<Record<string, string>>
  /** The reply for which the chat is still being prepared. */
  preparingBySession: Readonly<Record<string, string>>
  /** The turn waits because too many run at once. */
  slotWaitBySession: Readonly<Record<string, true>>
  chatErrorBySession: Readonly<Record<string, ChatErrorNotice>>
  /** The open chat's reply is to go on, and nothing has come of it yet. */
  continueStarting: boolean
}

interface ChatErrorNotice {
  messageId: string
  /** As shown. */
  error: string
}

export const IDLE_TURNS: ChatTurnUiState = {
  streamingBySession: {},
  preparingBySession: {},
  slotWaitBySession: {},
  chatErrorBySession: {},
  continueStarting: false,
}

type Entries<Value> = Readonly<Record<string, Value>>

export const withEntry = <Value>(entries: Entries<Value>, id: string, value: Value) =>
  entries[id] === value ? entries : { ...entries, [id]: value }

export function withoutEntry<Value>(entries: Entries<Value>, id: string): Entries<Value> {
  if (!(id in entries)) return entries
  const { [id]: _, ...others } = entries
  return others
}

type TurnMarks = Pick<ChatTurnUiState, 'streamingBySession' | 'preparingBySession'>

export const beginTurn = (turns: ChatTurnUiState, sessionId: string, replyId = 'pending') => ({
  streamingBySession: withEntry(turns.streamingBySession, sessionId, replyId),
})

/** The chat's turn has ended, however. */
export const endTurn = (turns: ChatTurnUiState, sessionId: string): TurnMarks => ({
  streamingBySession: withoutEntry(turns.streamingBySession, sessionId),
  preparingBySession: withoutEntry(turns.preparingBySession, sessionId),
})

/** What an event changes about the turn of its chat, whether or not that chat is open. */
export function followTurn(
  turns: ChatTurnUiState,
  event: ChatStreamEvent,
): Partial<ChatTurnUiState> {
  const { sessionId, messageId, streamId } = event
  const { streamingBySession, preparingBySession, slotWaitBySession } = turns
  const written = {
    streamingBySession: withEntry(streamingBySession, sessionId, messageId),
    preparingBySession: withoutEntry(preparingBySession, sessionId),
  }
  const admitted = { slotWaitBySession: withoutEntry(slotWaitBySession, sessionId) }

  switch (event.type) {
    case 'turn-slot-wait':
      return { slotWaitBySession: withEntry(slotWaitBySession, sessionId, true) }
    case 'session-preparing':
      return {
        streamingBySession: written.streamingBySession,
        preparingBySession: withEntry(preparingBySession, sessionId, messageId),
        // Until the server has taken the message, the stream has no id of its own.
        ...(streamId !== messageId && admitted),
      }
    case 'response-started':
      return { ...admitted, preparingBySession: written.preparingBySession }
    case 'content-snapshot':
      return { preparingBySession: written.preparingBySession }
    case 'delta':
    case 'assistant-chunk':
      return written
    case 'done':
    case 'error':
    case 'stopped':
    case 'send-failed':
      return { ...admitted, ...endTurn(turns, sessionId) }
    default:
      return {}
  }
}
