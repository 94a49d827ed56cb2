import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react'
import { useClient } from '@/client/ClientProvider'
import type { SessionSummary } from '@/client/chats/session-records'
import { useStore } from '@/foundation/state/store'
import { useNow } from '@/foundation/time/use-now'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import type { ChatScreen } from '../screen/chat-screen'
import { knownOrbel } from '../state/chat-orbel'
import { sessionLightKind } from './SessionLight'
import { SessionListRow } from './SessionListRow'
import { lastActiveAt } from './task-list'

const PIECE_LENGTH = 10
const ROW_HEIGHT_PX = 62
const MINUTE_MS = 60_000

interface TaskListProps {
  screen: ChatScreen
  tasks: SessionSummary[]
  scroller: RefObject<Element | null>
}

/** The chats; hundreds of them cost no more than those on screen. */
export function TaskList({ screen, tasks, scroller }: TaskListProps) {
  const [swipedId, setSwipedId] = useState<string | null>(null)
  useEffect(() => {
    const page = scroller.current
    if (!swipedId || !page) return
    const close = () => setSwipedId(null)
    page.addEventListener('scroll', close)
    return () => page.removeEventListener('scroll', close)
  }, [scroller, swipedId])

  const pieces = Array.from({ length: Math.ceil(tasks.length / PIECE_LENGTH) }, (_, index) =>
    tasks.slice(index * PIECE_LENGTH, (index + 1) * PIECE_LENGTH),
  )
  return pieces.map((sessions, index) => (
    <NearbyItems
      // biome-ignore lint/suspicious/noArrayIndexKey: the piece is a place in the list
      key={index}
      scroller={scroller}
      startsDrawn={index < 2}
      height={sessions.length * ROW_HEIGHT_PX}
    >
      <TaskRows
        screen={screen}
        sessions={sessions}
        swipedId={swipedId}
        showActionsOf={setSwipedId}
      />
    </NearbyItems>
  ))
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
  const streamingBySession = useStore(core.store, (state) => state.streamingBySession)
  const attention = useStore(core.store, (state) => state.attention)
  const openId = useStore(core.store, ({ inChat, selectedId }) => (inChat ? selectedId : null))

  useEffect(() => {
    const shown = new AbortController()
    const ids = sessions.map(({ id }) => id)
    void client.loadLastWords(ids, shown.signal)
    return () => shown.abort()
  }, [client, sessions])

  return sessions.map((session) => (
    <li key={session.id}>
      <SessionListRow
        session={session}
        orbel={session.orbelId ? knownOrbel(home.roster, session.orbelId) : undefined}
        time={format.relative(lastActiveAt(session), now)}
        light={sessionLightKind({ streamingBySession, attention }, session.id)}
        selected={shell.beside !== null && session.id === openId}
        actions={home.sessionActions}
        actionsOpen={session.id === swipedId}
        showActionsOf={showActionsOf}
      />
    </li>
  ))
}

/** More than a fast flick covers before the items are drawn. */
const MARGIN_PX = 1200

interface NearbyItemsProps {
  /** What scrolls the list. */
  scroller: RefObject<Element | null>
  /** For those at the top of the list, which are seen first. */
  startsDrawn: boolean
  /** How high they will be. */
  height: number
  children: ReactNode
}

/** A piece of a long list. It holds its items only while the user is about to see them. */
function NearbyItems({ scroller, startsDrawn, height, children }: NearbyItemsProps) {
  const list = useRef<HTMLUListElement>(null)
  const [emptyHeight, setEmptyHeight] = useState(startsDrawn ? null : height)

  useEffect(() => {
    if (!list.current) return
    const observer = new IntersectionObserver(
      (entries) => {
        const entry = entries.at(-1)
        // While the whole list is hidden, nothing is anywhere.
        if (!entry?.rootBounds?.height) return
        setEmptyHeight(entry.isIntersecting ? null : entry.boundingClientRect.height)
      },
      { root: scroller.current, rootMargin: `${MARGIN_PX}px 0px` },
    )
    observer.observe(list.current)
    return () => observer.disconnect()
  }, [scroller])

  return (
    <ul ref={list} style={emptyHeight === null ? undefined : { height: emptyHeight }}>
      {emptyHeight === null && children}
    </ul>
  )
}
