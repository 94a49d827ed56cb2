import { useCallback, useMemo, useState } from 'react'
import type { SessionSummary } from '@/client/sessions/session-records'
import type { ChatScreenCore } from '../screen/chat-screen-core'
import type { LocalChatScreenProps } from '../screen/LocalChatScreen'
import { type SessionActions, sessionActions } from './session-actions'
import { useSteadyList } from './steady-list'
import { ownChats, taskList } from './task-list'

/** The user's chats, as the home and the drawer list them. */
export interface ChatHome {
  /** Absent until they are read. */
  tasks?: SessionSummary[]
  /** Whether the tasks are the archived ones. */
  archived: boolean
  showArchived: (archived: boolean) => void
  sessionActions: SessionActions
  /** The first message makes the chat. */
  startNewChat: () => void
}

export function useChatHome(core: ChatScreenCore, { bootstrap }: LocalChatScreenProps): ChatHome {
  const [archived, showArchived] = useState(false)
  const sessions = useSteadyList(bootstrap?.sessions)
  const tasks = useMemo(
    () => sessions && taskList(ownChats(sessions), { archived, isHomeChat: () => false }),
    [sessions, archived],
  )
  return {
    tasks,
    archived,
    showArchived,
    sessionActions: useMemo(() => sessionActions(core), [core]),
    startNewChat: useCallback(() => startNewChat(core), [core]),
  }
}

function startNewChat({ client, store, props, select, setInChat }: ChatScreenCore): void {
  select(null)
  props().setShowSessions(false)
  props().onTitleChange()
  if (client.canUseCloudChat() && client.shouldSuggestCloudChat()) {
    store.set({ preferCloud: true, suggestsCloud: true })
  }
  setInChat(true)
}
