import { useEffect } from 'react'
import type { KnownOrbels } from '@/client/orbels/orbel-roster'
import { useStore } from '@/foundation/state/store'
import { orbelIdOfChat } from '../state/chat-orbel'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { shownChat } from '../state/chat-screen-state'

/** Tells the shell and the client which chat is open. Returns the orbel whose chat it is. */
export function useOpenChatReports(core: ChatScreenCore, known: KnownOrbels): string | null {
  const { client, store, props } = core
  const openId = useStore(store, ({ inChat, selectedId }) => (inChat ? selectedId : null))
  const orbelId = useStore(store, (state) => orbelIdOfChat(shownChat(state), known))
  const isCloud = useStore(store, (state) => shownChat(state)?.cloudChat === true)

  useEffect(() => client.setFocusedCloudSessionId(openId), [client, openId])
  // Signing out takes the screen away with its chat open, which the client would go on asking after.
  useEffect(() => () => client.setFocusedCloudSessionId(null), [client])
  useEffect(() => props().onShow({ orbelId, isCloud }), [isCloud, orbelId, props])
  return orbelId
}
