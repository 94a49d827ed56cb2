/*
 * Takes the next "open-home" request and hands it to `openPeerOrbel`, once per request object. The
 * effect runs again when the request changes, not when the roster does, because the roster is read
 * through a ref at the moment of opening.
 */
import { useEffect, useRef } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { nextRequest } from '../chat-requests'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'
import type { ChatHome } from './use-chat-home'

/** Opens the orbel's chat that a reminder or another part of the app asked for. */
export function useCloudHomeOpen(
  { props }: ChatScreenCore,
  { requests }: LocalChatScreenProps,
  home: Pick<ChatHome, 'roster' | 'orbelChats'>,
): void {
  const latest = useLatest(home)
  const request = nextRequest(requests, 'open-home')
  const taken = useRef<typeof request>(undefined)

  useEffect(() => {
    if (!request || request === taken.current) return
    const { homeSessionId, orbelId } = request
    // Marked before anything else happens, so that another run of the effect with the same object
    // returns early.
    taken.current = request
    props().onRequestTaken(request)

    const { roster, orbelChats } = latest.current
    const butlerId = roster.butler?.homeSessionId === homeSessionId && roster.butler.orbel.id
    const owner = roster.orbels.find((orbel) => orbel.homeSessionId === homeSessionId)
    // The request's own orbel id wins, then the butler's if this is its home, then that of the
    // orbel living there. An empty id leaves only the chat's id to go by.
    void orbelChats.openPeerOrbel(orbelId || butlerId || owner?.id || '', homeSessionId)
  }, [request, latest, props])
}
