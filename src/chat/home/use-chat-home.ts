import { useCallback, useEffect, useMemo } from 'react'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { ACCOUNT_SCOPE_CHANGED_EVENT } from '@/foundation/records/account-scope'
import { lastMessageCreatedAt } from '@/foundation/records/session-times'
import { useStore } from '@/foundation/state/store'
import { type SessionActions, sessionActions } from '../session-list/session-actions'
import { useSteadyList } from '../session-list/steady-list'
import { ownChats } from '../session-list/task-list'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { shownChat } from '../state/chat-screen-state'
import { orbelsByActivity } from './orbel-order'
import { type CloudRoster, useCloudRoster } from './use-cloud-roster'
import { type OrbelChats, useOrbelChats } from './use-orbel-chats'
import { type OrbelCreator, useOrbelCreator } from './use-orbel-creator'
import { type Tasks, useTasks } from './use-tasks'

/** The user's orbels and chats, as the home and the drawer show them. */
export interface ChatHome extends Tasks {
  /** The orbels in the order of their last chat. */
  roster: CloudRoster
  orbelChats: OrbelChats
  orbelCreator: OrbelCreator
  hasUnreadHome: (orbel: CloudOrbelRecord) => boolean
  sessionActions: SessionActions
  /** The first message makes the chat. */
  startNewChat: () => void
}

export function useChatHome(core: ChatScreenCore): ChatHome {
  const { t } = useI18n()
  const sessions = useSteadyList(useStore(core.client.sessionList, (list) => list.sessions))
  const chats = useMemo(() => sessions && ownChats(sessions), [sessions])
  const roster = useCloudRoster(core)

  const openId = useStore(core.store, (state) => shownChat(state)?.id)
  const lastMessageAt = useStore(core.store, (state) =>
    lastMessageCreatedAt(shownChat(state)?.messages ?? []),
  )
  const orderedRoster = useMemo(() => {
    const openChat = openId ? { id: openId, lastMessageAt } : null
    return { ...roster, orbels: orbelsByActivity(roster.orbels, chats ?? [], openChat) }
  }, [roster, chats, openId, lastMessageAt])

  usePreferCloud(core)

  return {
    ...useTasks(core, chats, roster),
    roster: orderedRoster,
    orbelChats: useOrbelChats(core, roster),
    orbelCreator: useOrbelCreator(core),
    hasUnreadHome: ({ homeSessionId }) =>
      chats?.some((chat) => chat.hasUnread && chat.serverSessionId === homeSessionId) ?? false,
    sessionActions: useMemo(() => sessionActions(core, t), [core, t]),
    startNewChat: useCallback(() => startNewChat(core), [core]),
  }
}

function startNewChat({ client, store, props, select, setInChat }: ChatScreenCore): void {
  select(null)
  props().setShowSessions(false)
  props().onShow({ title: null })
  if (client.canUseCloudChat() && client.shouldSuggestCloudChat()) {
    store.set({ preferCloud: true, suggestsCloud: true })
  }
  setInChat(true)
}

/** Each account has its own habit. */
function usePreferCloud({ client, store }: ChatScreenCore): void {
  useEffect(() => {
    const read = () => store.set({ preferCloud: client.getPreferCloudChat() })
    window.addEventListener(ACCOUNT_SCOPE_CHANGED_EVENT, read)
    return () => window.removeEventListener(ACCOUNT_SCOPE_CHANGED_EVENT, read)
  }, [client, store])
}
