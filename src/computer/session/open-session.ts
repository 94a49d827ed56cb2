import { errorText } from '@/foundation/async/error-text'
import { HarnessRequestError } from '../link/harness-errors'
import { type ComputerCore, leaveSession } from '../screen/computer-core'
import { modelChoice } from '../sending/composer-state'
import { showOpened } from './follow-session'

type SessionCore = Pick<ComputerCore, 'store' | 'harness' | 'composer'>

/** Shows what is on a computer; it may ask for its password first. */
export async function bindHost(core: SessionCore, computerId: string): Promise<void> {
  const { store, harness } = core
  leaveSession(core)
  store.set({ errorText: null, chosenComputerId: computerId })
  try {
    const catalog = await harness.bind(computerId)
    store.set({ catalog })
  } catch (error) {
    const isCancelled = error instanceof HarnessRequestError && error.code === 'password_cancelled'
    // The user may have chosen another one since.
    const isAwaited = store.get().chosenComputerId === computerId
    if (isAwaited && !isCancelled) store.set({ errorText: errorText(error) })
  }
  store.set(({ chosenComputerId }) =>
    chosenComputerId === computerId ? { chosenComputerId: null } : {},
  )
}

export async function openComputerSession(
  core: SessionCore,
  sessionId: string,
  title: string,
): Promise<void> {
  const { store, harness, composer } = core
  if (store.get().openSessionId !== sessionId) leaveSession(core)
  store.set({ openSessionId: sessionId, openTitle: title, errorText: null, wasStopped: false })
  try {
    const view = await harness.openSession(sessionId)
    if (store.get().openSessionId !== sessionId) {
      harness.closeSession(sessionId)
      return
    }
    showOpened(core, view)
    const { modelId } = view.session
    const { catalog } = store.get()
    if (modelId && catalog) composer.set(({ effort }) => modelChoice(catalog, { modelId, effort }))
  } catch (error) {
    // What the user has opened since is none of its business.
    if (store.get().openSessionId !== sessionId) return
    leaveSession(core)
    store.set({ errorText: errorText(error) })
  }
}

/** `title` stands over the new task until it has one. */
export async function createComputerSession(
  core: SessionCore,
  { modelId, title }: { modelId: string; title: string },
): Promise<void> {
  const { store, harness } = core
  if (store.get().isCreating) return
  leaveSession(core)
  store.set({ isCreating: true, errorText: null, openTitle: title })
  /** The user may have gone back, or opened something else. */
  const isAwaited = () => store.get().openTitle === title && !store.get().openSessionId
  try {
    const view = await harness.createSession(modelId ? { modelId } : {})
    const { id } = view.session
    if (isAwaited()) showOpened(core, view)
    else harness.closeSession(id)
  } catch (error) {
    if (isAwaited()) store.set({ openTitle: null, errorText: errorText(error) })
  }
  store.set({ isCreating: false })
}
