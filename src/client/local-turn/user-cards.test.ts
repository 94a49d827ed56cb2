import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, answerNothing } from '@/api/http/fetch.stub'
import { openTestOwners } from '../test-owners'
import { userCards } from './user-cards'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('without an answer in time, agents know what was read last of this account', async () => {
  const { account } = await openTestOwners()
  const orbel = { id: 'o', contributeShared: false }
  const readCards = userCards(account, () => ({ orbels: [orbel], butler: null }) as never)
  const stop = new AbortController()
  const read = () => readCards(stop.signal)
  const items = [
    { id: '1', content: 'No nuts for Jonas' },
    { id: '2', content: 'Likes tea', orbelId: 'o' },
  ]
  answerFetch([200, { items }])
  const known = await read()
  expect(known).toMatch(/:\n- No nuts for Jonas$/)

  answerFetch([500])
  expect(await read()).toBe(known)
  answerNothing()
  vi.useFakeTimers()
  const waiting = read()
  await vi.advanceTimersByTimeAsync(5000)
  expect(await waiting).toBe(known)
  const stopped = read()
  stop.abort()
  expect(await stopped).toBe(known)
  // The user may have pressed stop while the message was being kept.
  expect(await read()).toBe(known)

  account.beginEpoch()
  answerFetch([500])
  expect(await read()).toBeUndefined()
})
