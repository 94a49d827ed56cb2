import type { MobileClient } from '@/client/mobile-client'
import { appendLine } from '@/talk/composer/composer-state'
import type { HarnessClient } from '../link/harness-client'
import type {
  HarnessAskRequest,
  HarnessCatalog,
  HarnessHost,
  HarnessPermissionPrompt,
  HarnessSessionView,
  LinkStatus,
} from '../link/harness-records'
import type { ComputerComposer } from '../sending/composer-state'
import type { OutgoingTurn } from '../sending/outbox'
import type { ReplyFailure } from '../session/reply-state'
import { createFrameStore, type FrameStore } from './frame-store'

export interface ComputerState {
  hosts: HarnessHost[]
  /** The relay has told which computers are there, since the link came up. */
  knowsComputers: boolean
  /** The user has chosen it, and waits. */
  chosenComputerId: string | null
  /** Of the computer that was bound last; it stays through every loss of the line. */
  catalog: HarnessCatalog | null
  linkStatus: LinkStatus
  /** Since the link was last online: while it tries again, it is neither there nor quite gone. */
  isLinkLost: boolean
  isComputerOffline: boolean
  /** How often in a row the link was lost with nothing open. */
  losses: number
  /** The screen has given up. */
  isAbandoned: boolean
  errorText: string | null
  /** Whose news counts. It is set before the session is there. */
  openSessionId: string | null
  view: HarnessSessionView | null
  /** The revision for which the session was asked for again, as an older one had come. */
  caughtUpTo: number
  /** Under which the session was opened or created; it may have none of its own. */
  openTitle: string | null
  isCreating: boolean
  question: HarnessAskRequest | null
  permission: Pick<HarnessPermissionPrompt, 'turnId' | 'request'> | null
  /** A view that was under way may still have them. */
  answeredPrompts: string[]
  /** Why the last reply failed, until the user puts that away. */
  failure: ReplyFailure | null
  /** The user has stopped the last reply. */
  wasStopped: boolean
  /** The message that is being written anew; `isBack` where that was sent, and came back. */
  edit: { messageId: string; text: string; isBack?: true } | null
  /** What the computer has not taken yet, of all sessions. */
  outbox: OutgoingTurn[]
  /** Tells how to bring the computer back. */
  isOfflineSheetOpen: boolean
  isRechecking: boolean
}

type ComputerStore = FrameStore<ComputerState>

/** What all parts of the computer's chats share. */
export interface ComputerCore {
  client: Pick<MobileClient, 'getAuthStateSync' | 'getChatMaxImages' | 'setChatMaxImages'>
  harness: HarnessClient
  store: ComputerStore
  composer: ComputerComposer
}

const NO_SESSION = {
  openSessionId: null,
  view: null,
  caughtUpTo: 0,
  openTitle: null,
  question: null,
  permission: null,
  failure: null,
  wasStopped: false,
  edit: null,
} satisfies Partial<ComputerState>

export const createComputerStore = (): ComputerStore =>
  createFrameStore<ComputerState>({
    hosts: [],
    knowsComputers: false,
    chosenComputerId: null,
    catalog: null,
    linkStatus: 'offline',
    isLinkLost: false,
    isComputerOffline: false,
    losses: 0,
    isAbandoned: false,
    errorText: null,
    isCreating: false,
    outbox: [],
    answeredPrompts: [],
    isOfflineSheetOpen: false,
    isRechecking: false,
    ...NO_SESSION,
  })

/** Changes the session on screen, if it is still this one. */
export function changeView(
  { store }: Pick<ComputerCore, 'store'>,
  sessionId: string,
  change: (view: HarnessSessionView) => HarnessSessionView,
  set: 'set' | 'setForFrame' = 'set',
): void {
  store[set](({ view }) => (view?.session.id === sessionId ? { view: change(view) } : {}))
}

/** The words of an edit that came back count as sent: they must not go with its form. */
export function replaceEdit(
  { store, composer }: Pick<ComputerCore, 'store' | 'composer'>,
  edit: ComputerState['edit'],
): void {
  const before = store.get().edit
  if (before?.isBack) composer.set(({ draft }) => ({ draft: appendLine(draft, before.text) }))
  store.set({ edit })
}

/** Nothing of the session that was left may show in the next one. */
export function leaveSession(core: Pick<ComputerCore, 'store' | 'harness' | 'composer'>): void {
  const { store, harness } = core
  const { openSessionId } = store.get()
  replaceEdit(core, null)
  store.set(NO_SESSION)
  if (openSessionId) harness.closeSession(openSessionId)
}

/** The user looks at something else, so nothing was lost. */
export function pauseLink({ store, harness }: Pick<ComputerCore, 'store' | 'harness'>): void {
  const { losses } = store.get()
  harness.disconnect()
  store.set({ isLinkLost: false, losses })
}

export const isOffline = ({ isLinkLost, isComputerOffline }: ComputerState): boolean =>
  isLinkLost || isComputerOffline
