import { asList, asText, isRecord, parseJson } from '@/foundation/values/json-values'
import { keptFromFiles } from '../sending/kept-outbox'
import type { OutgoingTurn } from '../sending/outbox'
import type { ComputerCore } from './computer-core'

/**
 * What the user had before them among the computers' chats. Phones throw away the page of an app that
 * waits, and load it again: then the user goes on there.
 */
export interface LeftOpen {
  /** Another account has other computers. */
  account: string
  /** The user did not leave it. */
  isOpen: boolean
  /** The computer; a page that an earlier release has left names it so, too. */
  hostId?: string
  sessionId?: string
  title?: string
  /** What waits for a computer, as far as no file may have it. */
  outbox: OutgoingTurn[]
}

const KEY = 'orbel.mobile.computer.leftOpen'

/** Of this run, for a storage may be full. */
let latest: LeftOpen | null | undefined

export function keepLeftOpen(left: LeftOpen | null): void {
  latest = left
  try {
    const text = left && JSON.stringify(left)
    if (text === sessionStorage.getItem(KEY)) return
    if (text) sessionStorage.setItem(KEY, text)
    else sessionStorage.removeItem(KEY)
  } catch {
    // Then the user starts at the list of chats.
  }
}

export function readLeftOpen(): LeftOpen | null {
  if (latest !== undefined) return latest
  try {
    const told = parseJson(sessionStorage.getItem(KEY) ?? '')
    if (!isRecord(told)) return null
    return {
      account: asText(told.account) ?? '',
      isOpen: told.isOpen === true,
      hostId: asText(told.hostId),
      sessionId: asText(told.sessionId),
      title: asText(told.title),
      outbox: asList(told.outbox) as OutgoingTurn[],
    }
  } catch {
    return null
  }
}

export function whatIsOpen({ store }: Pick<ComputerCore, 'store'>, account: string): LeftOpen {
  const { catalog, openSessionId, openTitle, view, outbox } = store.get()
  return {
    account,
    isOpen: true,
    hostId: catalog?.hostDeviceId,
    sessionId: openSessionId ?? undefined,
    title: view?.session.title || (openTitle ?? undefined),
    outbox: keptFromFiles(outbox),
  }
}
