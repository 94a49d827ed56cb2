import { useCallback, useEffect, useMemo, useState } from 'react'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import type { SessionSummary } from '@/client/chats/session-records'
import { alertUser } from '@/foundation/ask'
import { useLatest } from '@/foundation/async/use-latest'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { ACCOUNT_SCOPE_CHANGED_EVENT } from '@/foundation/records/account-scope'
import { lastMessageCreatedAt } from '@/foundation/records/session-times'
import { useStore } from '@/foundation/state/store'
import { creationErrorText } from '@/orbels/creator/creator-form'
import { type SessionActions, sessionActions, showSession } from '../session-list/session-actions'
import { useSteadyList } from '../session-list/steady-list'
import { ownChats, taskList } from '../session-list/task-list'
import type { ChatScreenCore } from '../state/chat-screen-core'
import { shownChat } from '../state/chat-screen-state'
import { orbelsByActivity } from './orbel-order'
import { type CloudRoster, useCloudRoster } from './use-cloud-roster'
import { type OrbelChats, useOrbelChats } from './use-orbel-chats'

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
    return {
      ...roster,
      // Without the chats they would have another order, and change places under the user's finger.
      loaded: roster.loaded && chats !== undefined,
      orbels: orbelsByActivity(roster.orbels, chats ?? [], openChat),
    }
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

function startNewChat({ client, store, go }: ChatScreenCore): void {
  if (client.canUseCloudChat() && client.shouldSuggestCloudChat()) {
    store.set({ preferCloud: true, suggestsCloud: true })
  }
  go({ selectedId: null, inChat: true, showSessions: false })
}

/** Each account has its own habit. */
function usePreferCloud({ client, store }: ChatScreenCore): void {
  useEffect(() => {
    const read = () => store.set({ preferCloud: client.getPreferCloudChat() })
    window.addEventListener(ACCOUNT_SCOPE_CHANGED_EVENT, read)
    return () => window.removeEventListener(ACCOUNT_SCOPE_CHANGED_EVENT, read)
  }, [client, store])
}

/** The dialog in which the user makes an orbel. */
interface OrbelCreator {
  isOpen: boolean
  open: () => void
  close: () => void
}

function useOrbelCreator(core: ChatScreenCore): OrbelCreator {
  const { t } = useI18n()
  const { client } = core
  const [isOpen, setIsOpen] = useState(false)

  const latestTake = useLatest((homeChatId: string | null) => {
    if (homeChatId) {
      setIsOpen(false)
      // Whoever has gone on to another chat meanwhile is not taken out of it.
      if (isOpen || !core.store.get().inChat) showSession(core, homeChatId)
    } else if (!isOpen) {
      const { draft, error } = client.newOrbel.store.get()
      const detail = creationErrorText(error, draft, t)
      void alertUser(t('orbels.creator.failed', { name: draft?.name.trim() ?? '', detail }))
    }
  })
  useEffect(
    () => client.newOrbel.onOutcome((homeChatId) => latestTake.current(homeChatId)),
    [client, latestTake],
  )

  return {
    isOpen,
    open() {
      if (client.sessionList.get().sessions) setIsOpen(true)
      else void alertUser(t('orbels.cloud.unavailable'))
    },
    close: () => setIsOpen(false),
  }
}

interface Tasks {
  /** Absent until it is known which there are. */
  tasks?: SessionSummary[]
  /** For a list that could not be loaded, and has nothing to show. */
  retryTasks?: () => void
  /** Whether they are the archived ones. */
  archived: boolean
  showArchived: (archived: boolean) => void
}

/** The user's chats, apart from those in which orbels are at home. */
function useTasks(
  { client }: ChatScreenCore,
  chats: SessionSummary[] | undefined,
  { orbels, butler, loaded }: CloudRoster,
): Tasks {
  const [archived, showArchived] = useState(false)
  const canUseCloud = client.canUseCloudChat()
  const areOrbelsDue = canUseCloud && !loaded

  const tasks = useMemo(() => {
    const homes = new Set([butler, ...orbels].map((orbel) => orbel?.homeSessionId))
    return (
      chats &&
      taskList(chats, {
        archived,
        // Before the orbels are known, the chats of all count as homes, or they would show shortly.
        isHomeChat: ({ serverSessionId, orbelId }) =>
          areOrbelsDue ? Boolean(orbelId) : Boolean(serverSessionId) && homes.has(serverSessionId),
      })
    )
  }, [archived, areOrbelsDue, butler, chats, orbels])

  // A device without chats may only have to hear of them.
  const listing = useLoad(chats?.length === 0 && canUseCloud ? 'chats' : null, () =>
    client.listCloudSessions(),
  )
  const isFailed = listing.status === 'failed' && !listing.loading
  return {
    tasks: listing.loading || isFailed ? undefined : tasks,
    ...(isFailed && { retryTasks: () => void listing.reload() }),
    archived,
    showArchived,
  }
}
