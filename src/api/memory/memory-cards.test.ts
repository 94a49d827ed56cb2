import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '../http/fetch.stub'
import {
  fetchMemoryCardItems,
  fetchMemoryEvents,
  patchMemorySharing,
  removeMemoryCardItem,
} from './memory-cards'
import { filterEventsInWindow, turnWindowAround } from './memory-turn-window'

afterEach(() => vi.unstubAllGlobals())

test('asks for the cards and events that are wanted', async () => {
  const sent = answerFetch([200, {}], [200, {}], [200, {}])
  expect(await fetchMemoryCardItems(TEST_AUTH)).toEqual([])
  await fetchMemoryCardItems(TEST_AUTH, { includeInactive: true, block: 'peer', orbelId: 'o 1' })
  await fetchMemoryEvents(TEST_AUTH, { sessionId: 's1' })
  expect(sent.map(({ path }) => path)).toEqual([
    '/api/client/memory/items',
    '/api/client/memory/items?orbelId=o+1&block=peer&includeInactive=1',
    '/api/client/memory/events?sessionId=s1&limit=100',
  ])
})

test('reads cards of a service that counts its records and the milliseconds, and tells only what is new', async () => {
  const items = [Date.UTC(2027, 0, 8), 0, 9e15].map((updatedAt, id) => ({ id, updatedAt }))
  answerFetch([200, { items }], [200, { events: [{ id: 8, after: { content: 'Likes tea' } }] }])
  expect(await fetchMemoryCardItems(TEST_AUTH)).toMatchObject([
    { id: '0', updatedAt: '2027-01-08T00:00:00.000Z' },
    { id: '1', updatedAt: '' },
    { id: '2', updatedAt: '' },
  ])
  const events = await fetchMemoryEvents(TEST_AUTH, { sessionId: 's1' })
  expect(events).toMatchObject([{ id: '8', content: 'Likes tea' }])
})

test('what an orbel shares is read with the usual values', async () => {
  answerFetch([200, { peerSharingMode: 'all', contributeShared: false }])
  expect(await patchMemorySharing(TEST_AUTH, 'o1', { contributeShared: false })).toEqual({
    peerSharingMode: 'shared',
    contributeShared: false,
  })
})

test('a card that could not be deleted is an error', async () => {
  answerFetch([404, { error: 'No such card', code: 'GONE' }])
  await expect(removeMemoryCardItem(TEST_AUTH, 'c1')).rejects.toMatchObject({
    name: 'MemoryCardApiError',
    status: 404,
    code: 'GONE',
  })
})

const at = (minute: number) => `2027-01-08T08:0${minute}:00Z`

test('finds what changed between the question before a reply and the one after it', () => {
  const messages = [
    { id: 'q1', role: 'user', createdAt: at(1) },
    { id: 'a1', role: 'assistant', createdAt: at(2) },
    { id: 'a2', role: 'assistant', createdAt: at(3) },
    { id: 'q2', role: 'user', createdAt: at(5) },
  ] as const
  const eventsAround = (id: string) => {
    const events = [...[0, 1, 4, 5].map(at), 'soon'].map((createdAt) => ({ createdAt }))
    const found = filterEventsInWindow(events, turnWindowAround([...messages], id)!)
    return found.map(({ createdAt }) => createdAt)
  }
  expect(eventsAround('a1')).toEqual([at(1), at(4)])
  expect(eventsAround('q1')).toEqual([at(0), at(1), at(4)])
  expect(eventsAround('q2')).toEqual([at(1), at(4), at(5)])
  expect(turnWindowAround([...messages], 'a9')).toBeNull()
})
