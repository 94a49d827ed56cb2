import type { ChatStreamEvent } from '@/foundation/records/chat-records'
import type { EngineTurnEvent } from './turn-events'

const ACTIONS = {
  'session-preparing': 'ui-preparing',
  'response-started': 'ui-response-started',
  delta: 'ui-delta',
  'content-snapshot': 'ui-content-snapshot',
  'assistant-chunk': 'ui-assistant-chunk',
  'tool-input': 'ui-tool-input',
  'tool-start': 'ui-tool-start',
  'tool-complete': 'ui-tool-complete',
  'artifact-upsert': 'artifact-upsert',
  'artifact-delete': 'artifact-delete',
  'inline-artifact': 'inline-artifact',
  'ask-user': 'ask-user',
  'ask-user-resolved': 'ask-user-resolved',
  done: 'turn-done',
  error: 'turn-error',
} as const satisfies Record<EngineTurnEvent['type'], string>

type ActionFor<Event extends EngineTurnEvent> = Event extends EngineTurnEvent
  ? Omit<Event, 'type'> & { action: (typeof ACTIONS)[Event['type']] }
  : never

/** What the host of a turn has to do about one of its events, with the event's fields. */
export type EngineHostAction = ActionFor<EngineTurnEvent>

export function classifyEngineTurnEvent(event: EngineTurnEvent): EngineHostAction {
  const { type, ...fields } = event
  return { ...fields, action: ACTIONS[type] } as EngineHostAction
}

/** The ids under which the host shows the turn. */
interface TurnHostIds {
  sessionId: string
  messageId: string
  streamId: string
  turnId: string
}

/** The event for the screens; null for what the host sees to itself. */
export function mapEngineHostActionToUiStream(
  action: EngineHostAction,
  { turnId, ...ids }: TurnHostIds,
): ChatStreamEvent | null {
  const host = turnId ? { ...ids, turnId } : ids
  switch (action.action) {
    case 'ui-preparing':
      return { ...host, type: 'session-preparing' }
    case 'ui-response-started':
      return { ...host, type: 'response-started' }
    case 'ui-delta':
      return {
        ...host,
        type: 'delta',
        delta: action.delta,
        toolExecutions: action.toolExecutions,
      }
    case 'ui-content-snapshot':
      return { ...host, type: 'content-snapshot', content: action.content }
    case 'ui-assistant-chunk':
      return {
        ...host,
        type: 'assistant-chunk',
        messageId: action.messageId,
        previousMessageId: action.previousMessageId,
        chunkIndex: action.chunkIndex,
        content: action.sealedContent,
      }
    case 'ui-tool-input':
      return { ...host, type: 'tool-input', tool: action.tool }
    case 'ui-tool-start':
      return { ...host, type: 'tool-start', tool: action.tool }
    case 'ui-tool-complete':
      return { ...host, type: 'tool-complete', tool: action.tool }
    case 'turn-done':
      return {
        ...host,
        type: 'done',
        turnOutcome: action.turnOutcome,
        consumedCredits: action.consumedCredits,
        modelId: action.modelId,
        finishTime: action.finishTime,
        desktopEnv: action.desktopEnv,
      }
    case 'turn-error':
      return { ...host, type: 'error', error: action.error }
    default:
      return null
  }
}
