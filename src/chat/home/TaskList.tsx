/*
 * Draws the chats as rows and gives each what it needs from three sources: the chat itself, the
 * shared store for streaming, attention and the open chat, and local state for the row whose
 * actions are open. The order of the tasks is taken as it comes.
 */
import { useDeferredValue, useRef, useState } from 'react'
import type { SessionSummary } from '@/client/sessions/session-records'

import { useStore } from '@/foundation/store'
import { useNow } from '@/foundation/time/use-now'
import { useTimeFormat } from '@/foundation/time/use-time-format'

import { knownOrbel } from '../screen/chat-orbel'
import type { ChatScreen } from '../screen/chat-screen'
import { SessionListRow } from './SessionListRow'
import { sessionLightKind } from './session-light-kind'
import { useLastWords } from './use-last-words'

/** What fills a phone; the rest of a long list is drawn behind it, without making anybody wait. */
const FIRST_ROWS = 20

const MINUTE_MS = 60_000

export function TaskList({ screen, tasks }: { screen: ChatScreen; tasks: SessionSummary[] }) {
  const { core, shell, home } = screen
  // The first render gets at most 20 rows, and React draws the full list in a later one that can
  // be interrupted: of 50 chats, 30 follow. After that, a changed list leaves the former rows up
  // until the new ones are ready.
  const shown = useDeferredValue(tasks, tasks.slice(0, FIRST_ROWS))
  const format = useTimeFormat()
  const now = useNow(MINUTE_MS)
  const streamingBySession = useStore(core.store, (state) => state.streamingBySession)
  const attention = useStore(core.store, (state) => state.attention)
  const openId = useStore(core.store, ({ inChat, selectedId }) => (inChat ? selectedId : null))
  // One id for the whole list, so opening the actions of one row closes those of another.
  const [swipedId, setSwipedId] = useState<string | null>(null)

  const list = useRef<HTMLUListElement>(null)
  useLastWords(list, tasks)

  return (
    <ul ref={list}>
      {shown.map((session) => (
        <li key={session.id} className="m-session-item" data-session-id={session.id}>
          <SessionListRow
            session={session}
            orbel={session.orbelId ? knownOrbel(home.roster, session.orbelId) : undefined}
            time={format.relative(session.updatedAt, now)}
            light={sessionLightKind({ streamingBySession, attention }, session.id)}
            selected={shell.split && session.id === openId}
            actions={home.sessionActions}
            actionsOpen={session.id === swipedId}
            showActionsOf={setSwipedId}
          />
        </li>
      ))}
    </ul>
  )
}
