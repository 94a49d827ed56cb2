import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import { useStore } from '@/foundation/state/store'
import { type FigurePresence, presenceFromChatState } from '@/orbels/faces/figure/figure-mood'
import type { ChatScreen } from '../screen/chat-screen'
import { shownChat } from '../state/chat-screen-state'

/** What the face of the open chat's orbel tells. */
export function useChatPresence(
  { core, shell }: ChatScreen,
  orbel: CloudOrbelRecord | undefined,
): FigurePresence {
  const replyId = useStore(core.store, (state) => state.streamingBySession[state.selectedId ?? ''])
  const toolsRunning = useStore(core.store, (state) =>
    Boolean(
      replyId &&
        shownChat(state)
          ?.messages.findLast(({ id }) => id === replyId)
          ?.toolExecutions?.some(({ status }) => status === 'running'),
    ),
  )
  const selectedId = useStore(core.store, (state) => state.selectedId)
  return presenceFromChatState({
    streaming: replyId !== undefined,
    toolsRunning,
    awaitingUser: shell.pendingAskUser.some(({ sessionId }) => sessionId === selectedId),
    resting: Boolean(orbel?.memoryActivity),
  })
}
