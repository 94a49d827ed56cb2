import { useEffect, useLayoutEffect, useRef } from 'react'
import type { MobileClient } from '@/client/mobile-client'
import { useLatest } from '@/foundation/async/use-latest'
import { useStore } from '@/foundation/state/store'
import { appendLine } from '@/talk/composer/composer-state'
import type { Composer } from '@/talk/composer/use-composer'
import type { ChatHome } from '../home/use-chat-home'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { ChatRequest } from '../state/local-chat-screen-props'

type RequestOf<Kind> = ChatRequest & { kind: Kind }

/** Has each request of a kind carried out once, the oldest first; a draft waits for its chat. */
function useChatRequests<Kind extends ChatRequest['kind']>(
  { store, go }: ChatScreenCore,
  kind: Kind,
  carryOut: (request: RequestOf<Kind>) => void,
): void {
  const latest = useLatest(carryOut)
  const request = useStore(store, ({ chatRequests, selectedId }) =>
    chatRequests.find(
      (asked): asked is RequestOf<Kind> =>
        asked.kind === kind && (asked.kind !== 'draft' || asked.sessionId === selectedId),
    ),
  )
  useEffect(() => {
    const { chatRequests } = store.get()
    if (!request || !chatRequests.includes(request)) return
    go({ chatRequests: chatRequests.filter((asked) => asked !== request) })
    latest.current(request)
  }, [go, latest, request, store])
}

/**
 * Carries a question from elsewhere in the app to the butler, as a draft. Who was reading another
 * chat is back there after leaving the butler's.
 */
export function useButlerAsk(
  core: ChatScreenCore,
  { roster, orbelChats }: Pick<ChatHome, 'roster' | 'orbelChats'>,
  composer: Composer,
): void {
  const { client, store, go } = core
  const detour = useRef<{ from: string; butler: string } | null>(null)

  async function askButler(question: string): Promise<void> {
    const { inChat, selectedId: from } = store.get()
    if (!roster.butler && !(await isCloudButlerSupported(client))) return
    const butler = roster.butler
      ? await orbelChats.openOrbelHome(roster.butler.orbel)
      : await orbelChats.enableCloudButler()
    if (!butler) return
    if (inChat && from && from !== butler) detour.current = { from, butler }
    if (!question) return
    suggest(composer, question)
    composer.openEdit()
  }
  useChatRequests(core, 'ask-butler', ({ question }) => {
    if (client.canUseCloudChat()) void askButler(question)
  })

  const selectedId = useStore(store, (state) => state.selectedId)
  const inChat = useStore(store, (state) => state.inChat)
  // Before the screen is painted, so that the chat home does not show in between.
  useLayoutEffect(() => {
    const way = detour.current
    if (!way) return
    if (selectedId === way.butler && inChat) return
    detour.current = null
    if (selectedId === way.butler) go({ selectedId: way.from, inChat: true })
  }, [go, inChat, selectedId])
}

/** Opens the orbel's chat that a reminder or another part of the app asked for. */
export function useCloudHomeOpen(
  core: ChatScreenCore,
  { roster, orbelChats }: Pick<ChatHome, 'roster' | 'orbelChats'>,
): void {
  useChatRequests(core, 'open-home', ({ homeSessionId, orbelId }) => {
    const butlerId = roster.butler?.homeSessionId === homeSessionId && roster.butler.orbel.id
    const owner = roster.orbels.find((orbel) => orbel.homeSessionId === homeSessionId)
    void orbelChats.openPeerOrbel(orbelId || butlerId || owner?.id || '', homeSessionId)
  })
}

/** Puts the text that another part of the app has for a new chat into its composer. */
export function useComposerSeed(core: ChatScreenCore, composer: Composer): void {
  useChatRequests(core, 'draft', ({ text }) => {
    suggest(composer, text)
    // A field can't be drawn and focused while others are still being drawn.
    queueMicrotask(composer.openEdit)
  })
}

/** Adds a text to what the user has begun to write; once, however often it is asked for. */
function suggest({ store }: Composer, text: string): void {
  store.set(({ draft }) => ({ draft: draft.includes(text) ? draft : appendLine(draft, text) }))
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
