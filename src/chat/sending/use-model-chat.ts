import { allowsChatModelSelection } from '@/api/orbels/cloud-orbel-records'
import type { KnownOrbels } from '@/client/orbels/orbel-roster'
import { useStore } from '@/foundation/state/store'
import type { ModelChat } from '@/talk/composer/use-model-choice'
import { knownOrbel, orbelIdOfChat } from '../state/chat-orbel'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { shownChat } from '../state/chat-screen-state'

/** The open chat as the choice of a model sees it; text that streams in changes nothing of that. */
export function useModelChat({ store }: ChatScreenCore, known: KnownOrbels): ModelChat {
  return {
    id: useStore(store, (state) => shownChat(state)?.id),
    cloudChat: useStore(store, (state) => shownChat(state)?.cloudChat),
    modelId: useStore(store, (state) => shownChat(state)?.modelId),
    canChooseModel: useStore(store, (state) => {
      const chat = shownChat(state)
      return allowsChatModelSelection(chat, knownOrbel(known, orbelIdOfChat(chat, known)))
    }),
    readMessages: () => shownChat(store.get())?.messages ?? [],
  }
}
