import type { ChatStreamEvent } from '@/foundation/records/chat-records'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { isEditLeaving } from '../state/chat-screen-state'
import type { ChatErrors } from './chat-error-notice'

/** Shows the text of the open chat's reply, and how those of all chats end. Returns how to stop. */
export function followChatStream(core: ChatScreenCore, errors: ChatErrors): () => void {
  const steps = new EvenSteps(core.showOpenChat)
  const stopListening = core.client.onChatStream((event) =>
    handleChatStreamEvent(core, errors, steps, event),
  )
  return () => {
    stopListening()
    steps.end()
  }
}

/** The client's record of the chat holds already what the event tells. */
function handleChatStreamEvent(
  core: ChatScreenCore,
  errors: ChatErrors,
  steps: EvenSteps,
  event: ChatStreamEvent,
): void {
  if (core.store.get().openChat?.id === event.sessionId) {
    if (event.type === 'delta') steps.soon()
    else steps.now()
  }
  if (event.type === 'done' || event.type === 'error' || event.type === 'stopped') {
    showEnd(core, errors, event)
  }
}

function showEnd(
  core: ChatScreenCore,
  errors: ChatErrors,
  event: Extract<ChatStreamEvent, { type: 'done' | 'error' | 'stopped' }>,
): void {
  const { type, sessionId, messageId } = event
  // Who asked for the reply may still wait for something else, as for the list of its files. An edit
  // waits for a reply of its own: this one was stopped before.
  if (!isEditLeaving(core.store.get(), sessionId)) core.markAsked(sessionId, null)
  if (event.type === 'error' && event.error) {
    const { error, streamErrorCode: code } = event
    errors.showChatError(sessionId, 'stream-error', {
      messageId,
      error,
      code,
      turnOutcome: 'error',
    })
  } else if (type === 'done') {
    errors.clearChatError(sessionId)
  }
  if (type !== 'stopped') {
    core.setSessionAttention(sessionId, core.isViewingSession(sessionId) ? null : type)
  }
}

/** Every other frame: nobody reads in finer steps, and each costs the phone a layout of the chat. */
const STEP_MS = 30

/** Lets the screen change in even steps, however fast its text comes. */
class EvenSteps {
  private timer: ReturnType<typeof setTimeout> | undefined
  private lastAt = 0

  constructor(private readonly step: () => void) {}

  readonly soon = (): void => {
    this.timer ??= setTimeout(this.now, this.lastAt + STEP_MS - performance.now())
  }

  readonly now = (): void => {
    this.end()
    this.lastAt = performance.now()
    this.step()
  }

  end(): void {
    clearTimeout(this.timer)
    this.timer = undefined
  }
}
