import { type RefObject, useEffect, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { SessionSummary } from '@/client/chats/session-records'
import { useStore } from '@/foundation/state/store'
import { useNow } from '@/foundation/time/use-now'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { LongChatList } from '@/talk/chat-list/LongChatList'
import type { ChatScreen } from '../screen/chat-screen'
import { knownOrbel } from '../state/chat-orbel'
import { openChatId } from '../state/chat-screen-state'
import { SessionListRow } from './SessionListRow'
import { lastActiveAt } from './task-list'

const MINUTE_MS = 60_000

interface TaskListProps {
  screen: ChatScreen
  tasks: SessionSummary[]
  scroller: RefObject<Element | null>
}

export function TaskList({ screen, tasks, scroller }: TaskListProps) {
  const [swipedId, setSwipedId] = useState<string | null>(null)
  useEffect(() => {
    const page = scroller.current
    if (!swipedId || !page) return
    const close = () => setSwipedId(null)
    page.addEventListener('scroll', close)
    return () => page.removeEventListener('scroll', close)
  }, [scroller, swipedId])

  return (
    <LongChatList chats={tasks} scroller={scroller}>
      {(sessions) => (
        <TaskRows
          screen={screen}
          sessions={sessions}
          swipedId={swipedId}
          showActionsOf={setSwipedId}
        />
      )}
    </LongChatList>
  )
}

interface TaskRowsProps {
  screen: ChatScreen
  sessions: SessionSummary[]
  swipedId: string | null
  showActionsOf: (sessionId: string | null) => void
}

function TaskRows({ screen, sessions, swipedId, showActionsOf }: TaskRowsProps) {
  const { core, shell, home } = screen
  const client = useClient()
  const format = useTimeFormat()
  const now = useNow(MINUTE_MS)
  const openId = useStore(core.store, openChatId)

  useEffect(() => {
    const shown = new AbortController()
    const ids = sessions.map(({ id }) => id)
    void client.loadLastWords(ids, shown.signal)
    return () => shown.abort()
  }, [client, sessions])

  return sessions.map((session) => (
    <li key={session.id}>
      <SessionListRow
        core={core}
        session={session}
        orbel={session.orbelId ? knownOrbel(home.roster, session.orbelId) : undefined}
        time={format.relative(lastActiveAt(session), now)}
        selected={shell.beside !== null && session.id === openId}
        actions={home.sessionActions}
        actionsOpen={session.id === swipedId}
        showActionsOf={showActionsOf}
      />
    </li>
  ))
}
