import { useDeferredValue, useState } from 'react'
import type { SessionSummary } from '@/client/sessions/session-records'

import { useStore } from '@/foundation/store'
import { useNow } from '@/foundation/time/use-now'
import { useTimeFormat } from '@/foundation/time/use-time-format'

import type { ChatScreen } from '../screen/chat-screen'
import { SessionListRow } from './SessionListRow'
import { sessionLightKind } from './session-light-kind'
import type { CloudRoster } from './use-cloud-roster'

/** What fills a phone; the rest of a long list is drawn behind it, without making anybody wait. */
const FIRST_ROWS = 20

const MINUTE_MS = 60_000

export function TaskList({ screen, tasks }: { screen: ChatScreen; tasks: SessionSummary[] }) {
  const { core, shell, home } = screen
  const shown = useDeferredValue(tasks, tasks.slice(0, FIRST_ROWS))
  const format = useTimeFormat()
  const now = useNow(MINUTE_MS)
  const streamingBySession = useStore(core.store, (state) => state.streamingBySession)
  const attention = useStore(core.store, (state) => state.attention)
  const openId = useStore(core.store, ({ inChat, selectedId }) => (inChat ? selectedId : null))
  const [swipedId, setSwipedId] = useState<string | null>(null)

  return (
    <ul className="m-task-list">
      {shown.map((session) => (
        <li key={session.id}>
          <SessionListRow
            session={session}
            orbel={orbelOf(session, home.roster)}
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

const orbelOf = ({ orbelId }: SessionSummary, { orbels, butler }: CloudRoster) =>
  orbelId ? [butler?.orbel, ...orbels].find((orbel) => orbel?.id === orbelId) : undefined
