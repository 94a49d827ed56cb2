import { useMemo } from 'react'
import type { SessionDetail } from '@/client/chats/session-records'
import { useStore } from '@/foundation/state/store'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { type ChatScreenState, shownChat } from '../state/chat-screen-state'

/**
 * The open chat as it was when its last reply began or ended: what is gathered from all messages
 * must not be gathered again with every word.
 */
export function useSettledChat({ store }: ChatScreenCore): SessionDetail | null {
  const moment = useStore(store, momentOf)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the moment stands for the chat at it
  return useMemo(() => shownChat(store.get()), [store, moment])
}

function momentOf(state: ChatScreenState): string {
  const chat = shownChat(state)
  if (!chat) return ''
  const isReplying = chat.id in state.streamingBySession
  return [chat.id, chat.updatedAt, chat.title, chat.messages.length, isReplying].join()
}
