import { findContinuableReply, findRetryableReply } from '@/engine/reply/reply-continuation'
import type {
  HarnessCatalog,
  HarnessMessage,
  HarnessOrbel,
  HarnessSessionView,
} from '../link/harness-records'

/** What the screen reads out of a session, from its state and that of the computer. */

export function isRunning({ session, activeTurn }: HarnessSessionView): boolean {
  const { state } = session.occupancy
  return state === 'running' || (activeTurn?.status === 'running' && state !== 'idle')
}

export const currentTurnId = ({ session, activeTurn }: HarnessSessionView): string | undefined =>
  activeTurn?.turnId || session.occupancy.turnId

/** The reply that is being written. */
export function streamingMessageId(view: HarnessSessionView): string | undefined {
  if (!isRunning(view)) return undefined
  const unfinished = (message: HarnessMessage) =>
    message.role === 'assistant' && !message.turnOutcome
  return view.activeTurn?.assistantMessageId || view.messages.findLast(unfinished)?.id
}

/** In a group several may write at once. */
export function isStreaming(view: HarnessSessionView, message: HarnessMessage): boolean {
  if (message.role !== 'assistant' || !isRunning(view)) return false
  return view.session.groupHub ? !message.turnOutcome : message.id === streamingMessageId(view)
}

/** The orbel that wrote a message; in a group under the name it has there. */
export function speakerOf(
  { speakerOrbelId }: HarnessMessage,
  { id, orbelId, groupHub }: HarnessSessionView['session'],
  catalog: HarnessCatalog,
): HarnessOrbel | undefined {
  const speakerId = speakerOrbelId ?? (groupHub ? undefined : orbelId)
  const speaker = catalog.orbels.find((orbel) => orbel.id === speakerId)
  if (!speaker || !groupHub) return speaker
  const group = catalog.groupChats?.find(({ hubSessionId }) => hubSessionId === id)
  return { ...speaker, name: group?.memberNames?.[speaker.id] ?? speaker.name }
}

export interface ReplyFailure {
  messageId: string
  error: string
}

/** Of the newest replies, the last that failed. */
export function lastStreamError({ messages }: HarnessSessionView): ReplyFailure | null {
  const question = messages.findLastIndex(({ role }) => role === 'user')
  const failed = messages.slice(question + 1).findLast(({ streamError }) => streamError)
  return failed?.streamError ? { messageId: failed.id, error: failed.streamError } : null
}

/** The reply that the user can have written on. */
export function continuableReply(view: HarnessSessionView): { id: string } | undefined {
  const find = view.session.groupHub ? findRetryableReply : findContinuableReply
  return find(view.messages, isRunning(view))
}
