import { asText, isRecord, parseJson } from '@/foundation/values/json-values'
import type { ComputerState } from './computer-core'

/**
 * Where the user is among the computers' chats. Phones throw away the page of an app that waits, and
 * load it again: then the user goes on there. What was closed on purpose leaves nothing.
 */
export interface LeftOpen {
  /** Another account has other computers. */
  account: string
  hostId?: string
  sessionId?: string
  title?: string
}

const KEY = 'orbel.mobile.computer.leftOpen'

export function keepLeftOpen(place: LeftOpen | null): void {
  try {
    if (place) sessionStorage.setItem(KEY, JSON.stringify(place))
    else sessionStorage.removeItem(KEY)
  } catch {
    // Then the user starts at the list of chats.
  }
}

export function readLeftOpen(): LeftOpen | null {
  try {
    const told = parseJson(sessionStorage.getItem(KEY) ?? '')
    if (!isRecord(told)) return null
    const { account, hostId, sessionId, title } = told
    return {
      account: asText(account) ?? '',
      hostId: asText(hostId),
      sessionId: asText(sessionId),
      title: asText(title),
    }
  } catch {
    return null
  }
}

export const placeOf = (
  { catalog, openSessionId, openTitle, view }: ComputerState,
  account: string,
): LeftOpen => ({
  account,
  hostId: catalog?.hostDeviceId,
  sessionId: openSessionId ?? undefined,
  title: view?.session.title || (openTitle ?? undefined),
})
