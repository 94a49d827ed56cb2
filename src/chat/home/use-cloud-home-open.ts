import { useEffect, useRef } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'
import type { ChatHome } from './use-chat-home'

/** Opens the orbel's chat that a reminder or another part of the app asked for. */
export function useCloudHomeOpen(
  { props }: ChatScreenCore,
  { cloudHomeOpen }: LocalChatScreenProps,
  home: Pick<ChatHome, 'roster' | 'orbelChats'>,
): void {
  const latest = useLatest(home)
  const handledId = useRef<number>(undefined)

  useEffect(() => {
    if (!cloudHomeOpen || cloudHomeOpen.id === handledId.current) return
    const { id, homeSessionId, orbelId } = cloudHomeOpen
    handledId.current = id
    props().onCloudHomeOpenConsumed()

    const { roster, orbelChats } = latest.current
    const butlerId = roster.butler?.homeSessionId === homeSessionId && roster.butler.orbel.id
    const owner = roster.orbels.find((orbel) => orbel.homeSessionId === homeSessionId)
    void orbelChats.openPeerOrbel(orbelId || butlerId || owner?.id || '', homeSessionId)
  }, [cloudHomeOpen, latest, props])
}
