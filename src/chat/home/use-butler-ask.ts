/*
 * Takes one request at a time from the screen's props, opens the butler's chat or enables the
 * butler first, and adds the question to the draft without sending it. Two refs carry state
 * between renders: the request already taken, and the detour, which names the chat the user came
 * from. A layout effect watches the shared selection and ends the detour.
 */
import { useEffect, useLayoutEffect, useRef } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { useStore } from '@/foundation/state/store'
import { isCloudButlerSupported } from '@/orbels/butler-support'
import type { Composer } from '@/talk/composer/use-composer'
import { nextRequest } from '../chat-requests'
import { appendLine } from '../composer-draft'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'
import type { ChatHome } from './use-chat-home'

/**
 * Carries a question from elsewhere in the app to the butler, as a draft. Who was reading another
 * chat is back there after leaving the butler's.
 */
export function useButlerAsk(
  core: ChatScreenCore,
  { requests }: LocalChatScreenProps,
  home: Pick<ChatHome, 'roster' | 'orbelChats'>,
  composer: Composer,
): void {
  const { client, store } = core
  const latest = useLatest({ home, composer })
  const request = nextRequest(requests, 'ask-butler')
  const taken = useRef<typeof request>(undefined)
  const detour = useRef<{ from: string; butler: string } | null>(null)

  useEffect(() => {
    // The effect also runs again when another dependency changes; comparing the object keeps one
    // request from being carried out twice.
    if (!request || request === taken.current) return
    taken.current = request
    // Reported before the check for cloud chat, so a request that cannot be served is used up as
    // well.
    core.props().onRequestTaken(request)
    if (client.canUseCloudChat()) void askButler(request.question)

    async function askButler(question: string): Promise<void> {
      // Read before the waiting, since opening the butler's chat changes the selection.
      const { inChat, selectedId: from } = store.get()
      const { roster, orbelChats } = latest.current.home
      if (!roster.butler && !(await isCloudButlerSupported(client))) return
      const butler = roster.butler
        ? await orbelChats.openOrbelHome(roster.butler.orbel)
        : await orbelChats.enableCloudButler()
      if (!butler) return
      // Noted even without a question. Who was at home, or already with the butler, has no chat to
      // go back to.
      if (inChat && from && from !== butler) detour.current = { from, butler }
      if (!question) return
      // Read again after the waiting, when a newer composer may be in place.
      const { composer } = latest.current
      composer.store.set(({ draft }) => ({ draft: appendLine(draft, question) }))
      composer.openEdit()
    }
  }, [request, client, core, latest, store])

  const selectedId = useStore(store, (state) => state.selectedId)
  const inChat = useStore(store, (state) => state.inChat)
  // Before the screen is painted, so that the chat home does not show in between.
  useLayoutEffect(() => {
    const way = detour.current
    if (!way) return
    // With a detour from A to B: B still open changes nothing, B left for the home leads back to
    // A, and choosing C drops the detour.
    if (selectedId === way.butler && inChat) return
    // Cleared first, or the selection made below would find the detour again.
    detour.current = null
    if (selectedId !== way.butler) return
    core.select(way.from)
    core.setInChat(true)
  }, [core, inChat, selectedId])
}
