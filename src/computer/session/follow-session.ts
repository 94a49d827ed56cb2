import type { HarnessSessionView } from '../link/harness-records'
import { type ComputerCore, type ComputerState, changeView } from '../screen/computer-core'
import { applyTurnEvent, failureOf } from './apply-turn-event'
import { lastStreamError } from './reply-state'
import { applyCatalogToSessionView, mergeSessionSnapshot } from './session-view'

type SessionCore = Pick<ComputerCore, 'store' | 'harness'>

/** What the harness asks of the user, as the running turn of a view has it. */
function promptsOf(
  { activeTurn }: HarnessSessionView,
  { answeredPrompts }: ComputerState,
): Partial<ComputerState> {
  const { turnId, pendingAskUser: question, pendingPermission: request } = activeTurn ?? {}
  const isOpen = ({ id }: { id: string }) => !answeredPrompts.includes(id)
  return {
    ...(question && isOpen(question) && { question }),
    ...(turnId && request && isOpen(request) && { permission: { turnId, request } }),
  }
}

/** It was written before the newest events of the turn, and may lack what they have asked. */
const isBehind = ({ activeTurn }: HarnessSessionView, shown: HarnessSessionView | null) =>
  activeTurn !== null &&
  activeTurn.turnId === shown?.activeTurn?.turnId &&
  activeTurn.lastEventSeq < shown.activeTurn.lastEventSeq

/** Shows the session as the harness sent it when it was opened. */
export function showOpened({ store }: Pick<ComputerCore, 'store'>, view: HarnessSessionView): void {
  store.set((state) => ({
    openSessionId: view.session.id,
    view,
    question: null,
    permission: null,
    ...promptsOf(view, state),
    failure: lastStreamError(view),
  }))
}

/** Takes a whole view that came later, beside what has streamed in meanwhile. */
function takePushedView(core: SessionCore, pushed: HarnessSessionView): void {
  const { store } = core
  const { id } = pushed.session
  const { view, openSessionId } = store.get()
  if (openSessionId !== id) return
  const isShown = view?.session.id === id
  const lastReply = pushed.messages.findLast(({ role }) => role === 'assistant')
  const failure = lastStreamError(pushed)
  const asked = promptsOf(pushed, store.get())
  store.set({
    view: isShown ? mergeSessionSnapshot(view, pushed) : pushed,
    ...(isShown && isBehind(pushed, view) ? asked : { question: null, permission: null, ...asked }),
    ...((failure || lastReply?.turnOutcome === 'complete') && { failure }),
  })
  catchUp(core, pushed)
}

/**
 * Where a view was long under way, what it lacks may not be told again: the harness is asked anew. Once,
 * for its views may lag behind its list of tasks; but each late one that follows a good one counts.
 */
function catchUp(core: SessionCore, { session: { id, revision } }: HarnessSessionView): void {
  const { catalog, caughtUpTo } = core.store.get()
  const latest = catalog?.sessions.find((summary) => summary.id === id)?.revision ?? 0
  const isLate = latest > revision
  if (isLate && latest === caughtUpTo) return
  core.store.set({ caughtUpTo: isLate ? latest : 0 })
  if (isLate) void reopenSession(core, id)
}

/** Asks the harness for the session once more. */
export async function reopenSession(core: SessionCore, sessionId: string): Promise<void> {
  if (core.store.get().openSessionId !== sessionId) return
  const view = await core.harness.openSession(sessionId).catch(() => null)
  if (view) takePushedView(core, view)
  else core.store.set({ caughtUpTo: 0 })
}

/** Keeps the open session as the harness has it. Returns how to stop. */
export function followSession(core: SessionCore): () => void {
  const { store, harness } = core

  /** After the end of a turn the harness's own record counts, down to the last letter. */
  async function takeRecord(sessionId: string): Promise<void> {
    const record = await harness.openSession(sessionId).catch(() => null)
    if (!record) return
    // Another turn may have begun since.
    changeView(core, sessionId, (view) =>
      view.revision > record.revision ? mergeSessionSnapshot(view, record) : record,
    )
    const failure = lastStreamError(record)
    if (store.get().openSessionId !== sessionId) return
    if (failure) store.set({ failure })
    catchUp(core, record)
  }

  return harness.subscribe({
    catalog(catalog) {
      store.set(({ view }) => ({ view: view && applyCatalogToSessionView(view, catalog) }))
    },
    session: (view) => takePushedView(core, view),
    permission({ sessionId, turnId, request }) {
      if (sessionId === store.get().openSessionId) store.set({ permission: { turnId, request } })
    },
    turn({ sessionId, event }) {
      if (sessionId !== store.get().openSessionId) return
      const { type, request, turnOutcome, messageId } = event
      // After a line has stalled, hundreds of pieces come at once: drawing each would take seconds.
      const set = type === 'delta' ? 'setForFrame' : 'set'
      changeView(core, sessionId, (view) => applyTurnEvent(view, event), set)
      if (type === 'ask-user' && request) store.set({ question: request })
      if (type === 'ask-user-resolved') store.set({ question: null })
      if (type !== 'done' && type !== 'error' && type !== 'stopped') return
      store.set({ question: null, permission: null })
      if (type === 'error') {
        store.set({ failure: { messageId: messageId ?? sessionId, error: failureOf(event) } })
      } else if (type === 'done' && (turnOutcome ?? 'complete') === 'complete') {
        store.set({ failure: null })
      }
      if (type !== 'stopped') void takeRecord(sessionId)
    },
  })
}
