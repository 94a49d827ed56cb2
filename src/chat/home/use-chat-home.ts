import { useCallback, useEffect, useMemo, useState } from 'react'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import type { SessionSummary } from '@/client/sessions/session-records'
import { useLoad } from '@/foundation/async/use-load'
import { ACCOUNT_SCOPE_CHANGED_EVENT } from '@/foundation/records/account-scope'
import { lastMessageCreatedAt } from '@/foundation/records/session-times'
import { useStore } from '@/foundation/store'
import { type ChatScreenCore, shownChat } from '../screen/chat-screen-core'
import type { LocalChatScreenProps } from '../screen/LocalChatScreen'
import { orbelsByActivity } from './orbel-order'
import { type SessionActions, sessionActions } from './session-actions'
import { useSteadyList } from './steady-list'
import { ownChats, taskList } from './task-list'
import { type CloudRoster, useCloudRoster } from './use-cloud-roster'
import { type OrbelChats, useOrbelChats } from './use-orbel-chats'

/** The user's orbels and chats, as the home and the drawer show them. */
export interface ChatHome {
  /** The orbels in the order of their last chat. */
  roster: CloudRoster
  orbelChats: OrbelChats
  hasUnreadHome: (orbel: CloudOrbelRecord) => boolean
  /** Absent until it is known which there are. */
  tasks?: SessionSummary[]
  /** Whether the tasks are the archived ones. */
  archived: boolean
  showArchived: (archived: boolean) => void
  sessionActions: SessionActions
  /** The first message makes the chat. */
  startNewChat: () => void
}

export function useChatHome(core: ChatScreenCore, shell: LocalChatScreenProps): ChatHome {
  const sessions = useSteadyList(shell.bootstrap?.sessions)
  const chats = useMemo(() => sessions && ownChats(sessions), [sessions])
  const roster = useCloudRoster(core, shell)
  const { orbels, butler } = roster

  const openId = useStore(core.store, (state) => shownChat(state)?.id)
  const lastMessageAt = useStore(core.store, (state) =>
    lastMessageCreatedAt(shownChat(state)?.messages ?? []),
  )
  const ordered = useMemo(
    () => orbelsByActivity(orbels, chats ?? [], openId ? { id: openId, lastMessageAt } : null),
    [orbels, chats, openId, lastMessageAt],
  )

  const homeIds = useMemo(
    () =>
      new Set(
        [butler, ...orbels].flatMap((orbel) => (orbel?.homeSessionId ? [orbel.homeSessionId] : [])),
      ),
    [orbels, butler],
  )
  const unreadIds = useMemo(
    () =>
      new Set(
        chats?.filter(({ hasUnread }) => hasUnread).map(({ serverSessionId }) => serverSessionId),
      ),
    [chats],
  )

  const [archived, showArchived] = useState(false)
  const isRosterDue = core.client.canUseCloudChat() && !roster.loaded
  const tasks = useMemo(
    () =>
      chats &&
      taskList(chats, {
        archived,
        // As long as no orbel is known, all their chats count as homes, or these would show shortly.
        isHomeChat: ({ cloudChat, serverSessionId = '', orbelId }) =>
          cloudChat && (isRosterDue ? Boolean(orbelId) : homeIds.has(serverSessionId)),
      }),
    [chats, archived, homeIds, isRosterDue],
  )

  const isListing = useFirstListing(core, chats?.length === 0)

  usePreferCloud(core)

  return {
    roster: { ...roster, orbels: ordered },
    orbelChats: useOrbelChats(core, roster),
    hasUnreadHome: ({ homeSessionId }) => unreadIds.has(homeSessionId),
    tasks: isListing ? undefined : tasks,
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

/** Whether a device without chats still asks the server for them. */
function useFirstListing({ client }: ChatScreenCore, isEmpty: boolean): boolean {
  const key = isEmpty && client.canUseCloudChat() ? 'chats' : null
  return useLoad(key, () => client._ensureCloudRegistryFresh()).loading
}

/** Each account has its own habit. */
function usePreferCloud({ client, store }: ChatScreenCore): void {
  useEffect(() => {
    const read = () => store.set({ preferCloud: client.getPreferCloudChat() })
    window.addEventListener(ACCOUNT_SCOPE_CHANGED_EVENT, read)
    return () => window.removeEventListener(ACCOUNT_SCOPE_CHANGED_EVENT, read)
  }, [client, store])
}
