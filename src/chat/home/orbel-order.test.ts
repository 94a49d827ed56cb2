/*
 * Checks the order of orbels by last talk, with and without an open chat.
 */
import { expect, test } from 'vitest'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import type { SessionSummary } from '@/client/chats/session-records'
import { orbelsByActivity } from './orbel-order'

/**
 * Months count from 0, so day(9) is 9 January 2026 at midnight UTC, whatever the time zone of the
 * machine.
 */
const day = (date: number) => new Date(Date.UTC(2026, 0, date)).toISOString()
const orbel = (name: string, updated: number) =>
  ({ name, homeSessionId: name, updatedAt: day(updated) }) as CloudOrbelRecord
const home = (name: string, lastMessage: number) =>
  ({
    id: `chat of ${name}`,
    cloudChat: true,
    serverSessionId: name,
    lastMessageAt: day(lastMessage),
  }) as SessionSummary

test('the last talk counts, also while it goes on; without a chat the orbel itself', () => {
  const orbels = [orbel('Ada', 9), orbel('Bo', 1), orbel('Cy', 4)]
  const chats = [home('Ada', 2), home('Bo', 3)]
  const names = (openChat: Parameters<typeof orbelsByActivity>[2]) =>
    orbelsByActivity(orbels, chats, openChat).map(({ name }) => name)
  // Ada's chat of day 2 outweighs her record of day 9. Cy has no chat and keeps day 4, ahead of
  // Bo's 3.
  expect(names(null)).toEqual(['Cy', 'Bo', 'Ada'])
  // The open chat lifts Ada to 5.
  expect(names({ id: 'chat of Ada', lastMessageAt: day(5) })).toEqual(['Ada', 'Cy', 'Bo'])
})
