import { useEffect, useLayoutEffect, useRef } from 'react'
import type { MobileClient } from '@/client/mobile-client'
import { useLatest } from '@/foundation/async/use-latest'
import { useStore } from '@/foundation/state/store'
import { appendLine } from '@/talk/composer/composer-state'
import type { Composer } from '@/talk/composer/use-composer'
import type { ChatHome } from '../home/use-chat-home'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { ChatRequest, LocalChatScreenProps } from '../state/local-chat-screen-props'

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
    if (!request || request === taken.current) return
    taken.current = request
    core.props().onRequestTaken(request)
    if (client.canUseCloudChat()) void askButler(request.question)

    async function askButler(question: string): Promise<void> {
      const { inChat, selectedId: from } = store.get()
      const { roster, orbelChats } = latest.current.home
      if (!roster.butler && !(await isCloudButlerSupported(client))) return
      const butler = roster.butler
        ? await orbelChats.openOrbelHome(roster.butler.orbel)
        : await orbelChats.enableCloudButler()
      if (!butler) return
      if (inChat && from && from !== butler) detour.current = { from, butler }
      if (!question) return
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
    if (selectedId === way.butler && inChat) return
    detour.current = null
    if (selectedId !== way.butler) return
    core.select(way.from)
    core.setInChat(true)
  }, [core, inChat, selectedId])
}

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
    taken.current = request
    props().onRequestTaken(request)

    const { roster, orbelChats } = latest.current
    const butlerId = roster.butler?.homeSessionId === homeSessionId && roster.butler.orbel.id
    const owner = roster.orbels.find((orbel) => orbel.homeSessionId === homeSessionId)
    void orbelChats.openPeerOrbel(orbelId || butlerId || owner?.id || '', homeSessionId)
  }, [request, latest, props])
}

/** Puts the text that another part of the app has for a new chat into its composer. */
export function useComposerSeed(shell: LocalChatScreenProps, { store, openEdit }: Composer): void {
  const { requests, selectedId, onRequestTaken } = shell
  const request = nextRequest(requests, 'draft')
  // biome-ignore lint/correctness/useExhaustiveDependencies: each is taken once
  useEffect(() => {
    if (!request || request.sessionId !== selectedId) return
    store.set({ draft: request.text })
    onRequestTaken(request)
    // A field can't be drawn and focused while others are still being drawn.
    queueMicrotask(openEdit)
  }, [request, selectedId])
}

/** False only when the server says that it runs no butlers. */
async function isCloudButlerSupported(
  client: Pick<MobileClient, 'getCloudOrbelCatalog'>,
): Promise<boolean> {
  try {
    return (await client.getCloudOrbelCatalog()).capabilities.cloudButler.supported
  } catch {
    return true
  }
}

/** The one of that kind which has waited longest. */
const nextRequest = <Kind extends ChatRequest['kind']>(
  requests: readonly ChatRequest[],
  kind: Kind,
) => requests.find((request): request is ChatRequest & { kind: Kind } => request.kind === kind)
