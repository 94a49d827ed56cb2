import { compareByPinnedThenActivity, toEpochMs } from '@/foundation/records/session-times'
import type {
  HarnessCatalog,
  HarnessGroupChat,
  HarnessOrbel,
  HarnessSessionSummary,
} from '../link/harness-records'

/** What a computer's page lists, out of its catalog. */

export interface OrbelClone {
  id: string
  title: string
  isRunning: boolean
}

const isRunning = ({ occupancy }: HarnessSessionSummary) => occupancy.state === 'running'

const latestOf = ({ lastMessageAt, updatedAt }: { lastMessageAt?: string; updatedAt?: string }) =>
  Math.max(toEpochMs(lastMessageAt), toEpochMs(updatedAt))

/** The chats that belong to no orbel and no group. */
export function tasksOf({ sessions, orbels }: HarnessCatalog): HarnessSessionSummary[] {
  const homes = new Set(orbels.map(({ homeSessionId }) => homeSessionId))
  return sessions
    .filter(
      ({ id, cloudChat, isHome, orbelRole, groupHub }) =>
        !cloudChat && !isHome && !homes.has(id) && !orbelRole && !groupHub,
    )
    .map((session) => ({
      session,
      pinned: Boolean(session.isPinned),
      activity: toEpochMs(session.updatedAt),
    }))
    .sort(compareByPinnedThenActivity)
    .map(({ session }) => session)
}

/** An older harness lists no groups; then its chats tell of them. */
export function groupChatsOf({ groupChats = [], sessions }: HarnessCatalog): HarnessGroupChat[] {
  const groups =
    groupChats.length > 0
      ? groupChats.filter(({ status }) => status === 'active')
      : sessions
          .filter(({ groupHub, orbelRole }) => groupHub && orbelRole === 'group')
          .map(groupOfHub)
  return groups.toSorted((a, b) => latestOf(b) - latestOf(a))
}

function groupOfHub(hub: HarnessSessionSummary): HarnessGroupChat {
  const { id, title, groupId = id, orbelId, updatedAt, lastMessageAt } = hub
  return {
    id: groupId,
    title,
    hubSessionId: id,
    hostOrbelId: orbelId,
    memberOrbelIds: orbelId ? [orbelId] : [],
    status: 'active',
    updatedAt,
    lastMessageAt,
    hasActivity: isRunning(hub),
  }
}

export function orbelsOf({ orbels, sessions }: HarnessCatalog): HarnessOrbel[] {
  return orbels
    .map((orbel) => {
      const home = sessions.find(({ id }) => id === orbel.homeSessionId)
      const lastAt = home?.lastMessageAt ?? home?.updatedAt ?? orbel.updatedAt
      return { orbel, pinned: Boolean(home?.isPinned), activity: toEpochMs(lastAt) }
    })
    .sort(compareByPinnedThenActivity)
    .map(({ orbel }) => orbel)
}

/** The clones of an orbel that still work. */
export function clonesOf({ sessions }: HarnessCatalog, orbelId: string): OrbelClone[] {
  return sessions
    .filter(
      (session) =>
        session.orbelId === orbelId &&
        session.orbelRole === 'clone' &&
        session.cloneStatus !== 'ended',
    )
    .map((session) => ({ id: session.id, title: session.title, isRunning: isRunning(session) }))
    .sort((a, b) => a.title.localeCompare(b.title))
}
