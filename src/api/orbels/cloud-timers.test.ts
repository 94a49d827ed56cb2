import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '../http/fetch.stub'
import { fetchCloudTimers, isFinishedOnceTimer } from './cloud-timers'

afterEach(() => vi.unstubAllGlobals())

const ORBEL = { id: 'o1', homeSessionId: 'h1' }
const TIMER = { id: 't1', enabled: false, schedule: { type: 'once' }, lastRunAt: '2027-01-08' }

test('lists the timers that can be shown', async () => {
  const weekly = { type: 'weekly', dayOfWeek: 0, timeOfDay: '08:30' }
  answerFetch([
    200,
    {
      timers: [
        { ...TIMER, orbel: ORBEL },
        { id: 't2', name: 'Review', enabled: true, schedule: weekly, orbel: ORBEL },
        { ...TIMER, orbel: { id: 'o1' } },
        { ...TIMER, schedule: { type: 'hourly' }, orbel: ORBEL },
        { ...TIMER, enabled: 'yes', orbel: ORBEL },
      ],
    },
  ])
  const [once, review, ...others] = await fetchCloudTimers(TEST_AUTH)
  expect(others).toEqual([])
  expect(once).toMatchObject({ name: 't1', prompt: '', orbel: { name: '', timersEnabled: true } })
  expect(review!.schedule).toEqual(weekly)
  expect([once!, review!].map(isFinishedOnceTimer)).toEqual([true, false])
})
