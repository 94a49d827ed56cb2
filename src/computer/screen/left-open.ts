import { asList, asText, isRecord, parseJson } from '@/foundation/values/json-values'
import { scanTextForSecrets } from '@/talk/paste-guard/secret-scan'
import type { OutgoingTurn } from '../sending/outbox'
import type { ComputerCore } from './computer-core'

/**
 * What the user had before them among the computers' chats. Phones throw away the page of an app that
 * waits, and load it again: then the user goes on there. What the computer has not taken yet also
 * outlives a look at the chats on this device.
 */
export interface LeftOpen {
  /** Another account has other computers. */
  account: string
  /** The user did not leave it. */
  isOpen: boolean
  hostId?: string
  sessionId?: string
  title?: string
  draft: string
  outbox: OutgoingTurn[]
}

const KEY = 'orbel.mobile.computer.leftOpen'

/** Of this run: here a draft is whole. */
let latest: LeftOpen | null | undefined
let keptDraft = ''

/** Words of a draft that look like a password or a key never reach the storage. */
export function keepLeftOpen(left: LeftOpen | null): void {
  const draft = left?.draft ?? ''
  // Everything else changes much more often.
  if (draft !== latest?.draft) keptDraft = scanTextForSecrets(draft).length === 0 ? draft : ''
  latest = left
  try {
    const text = left && JSON.stringify({ ...left, draft: keptDraft })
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
      draft: asText(told.draft) ?? '',
      outbox: asList(told.outbox) as OutgoingTurn[],
    }
  } catch {
    return null
  }
}

export function whatIsOpen(
  { store, composer }: Pick<ComputerCore, 'store' | 'composer'>,
  account: string,
): LeftOpen {
  const { catalog, openSessionId, openTitle, view, outbox } = store.get()
  return {
    account,
    isOpen: true,
    hostId: catalog?.hostDeviceId,
    sessionId: openSessionId ?? undefined,
    title: view?.session.title || (openTitle ?? undefined),
    draft: composer.get().draft,
    // The server has the images; their previews end with the page.
    outbox: outbox.map((turn) => ({ ...turn, pickedImages: [] })),
  }
}
