import { withReply, writeReplies } from '@/engine/reply/reply-writing'
import type { ReplyEvent, TurnOutcome } from '@/foundation/records/chat-records'
import { idOfRun } from '../link/harness-answers'
import type {
  HarnessActiveTurn,
  HarnessSessionView,
  HarnessToolExecution,
  HarnessTurnEvent,
} from '../link/harness-records'
import { computerErrorText, isHarnessErrorCode } from './failure-texts'

type TurnEvent = HarnessTurnEvent['event']

/** What a failed reply says that came without a reason. */
const NO_REASON = 'Model request failed'

export const failureOf = ({ error }: TurnEvent): string => computerErrorText(error || NO_REASON)

/** The session after one event of its running turn; the same one when that says nothing new. */
export const applyTurnEvent = (view: HarnessSessionView, event: TurnEvent): HarnessSessionView =>
  upTo(written(view, event), event)

function written(view: HarnessSessionView, event: TurnEvent): HarnessSessionView {
  switch (event.type) {
    case 'done':
    case 'error':
    case 'stopped':
      return endTurn(view, event)
    case 'session-preparing':
    case 'response-started':
      return event.messageId ? beginReply(view, event.messageId, event.seq) : view
    case 'tool-start':
    case 'tool-complete': {
      const { messageId, tool, type } = event
      if (!messageId || !tool) return view
      const runs = view.messages.findLast(({ id }) => id === messageId)?.toolExecutions ?? []
      const id = tool.id || idAmong(runs, type, tool)
      return write(view, { type, messageId, tool: { ...shownFieldsOf(tool), id } })
    }
    case 'delta': {
      const { messageId, delta } = event
      if (!messageId || !delta || isHarnessErrorCode(delta)) return view
      return write(view, { type: 'delta', messageId, delta })
    }
    default:
      return view
  }
}

/** Remembers how far the events have come, by which an older view of the harness is known. */
function upTo(view: HarnessSessionView, { seq }: TurnEvent): HarnessSessionView {
  const { activeTurn } = view
  if (!activeTurn || seq === undefined || seq <= activeTurn.lastEventSeq) return view
  return { ...view, activeTurn: { ...activeTurn, lastEventSeq: seq } }
}

const write = (view: HarnessSessionView, event: ReplyEvent): HarnessSessionView => ({
  ...view,
  messages: writeReplies(view.messages, event),
})

/** Where a harness names no runs, an end belongs to the last one of its tool that has none. */
function idAmong(
  runs: HarnessToolExecution[],
  type: 'tool-start' | 'tool-complete',
  { toolName }: HarnessToolExecution,
): string {
  const isMeant = (run: HarnessToolExecution) =>
    run.toolName === toolName && run.status === 'running'
  const begun = type === 'tool-complete' ? runs.findLast(isMeant) : undefined
  return begun?.id ?? idOfRun(runs.length)
}

/** A harness may send much more of a run, up to whole files. */
const shownFieldsOf = ({ toolName, status, summary, error }: HarnessToolExecution) => ({
  toolName,
  status,
  summary,
  error,
})

function endTurn(view: HarnessSessionView, event: TurnEvent): HarnessSessionView {
  const { messageId = '', type } = event
  const ended: ReplyEvent =
    type === 'error'
      ? { type, messageId, error: failureOf(event) }
      : { type: 'done', messageId, turnOutcome: outcomeOf(event) }
  const { messages } = write(view, ended)
  const session = { ...view.session, occupancy: { state: 'idle' as const } }
  return { ...view, messages, session, activeTurn: null }
}

function outcomeOf({ type, turnOutcome }: TurnEvent): TurnOutcome {
  if (type === 'stopped' || turnOutcome === 'stopped') return 'stopped'
  return turnOutcome ?? 'complete'
}

function beginReply(
  view: HarnessSessionView,
  messageId: string,
  seq: number | undefined,
): HarnessSessionView {
  const { occupancy } = view.session
  const turnId = occupancy.turnId ?? messageId
  const before: Pick<HarnessActiveTurn, 'turnId' | 'streamId'> = view.activeTurn ?? {
    turnId,
    streamId: turnId,
  }
  const activeTurn: HarnessActiveTurn = {
    ...before,
    assistantMessageId: messageId,
    lastEventSeq: seq ?? 0,
    status: 'running',
  }
  return {
    ...view,
    activeTurn,
    messages: withReply(view.messages, messageId),
    session: {
      ...view.session,
      occupancy: { ...occupancy, state: 'running', turnId: activeTurn.turnId },
    },
  }
}
