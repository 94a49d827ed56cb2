import { expect, test } from 'vitest'
import { cloudActivityPollMs } from './cloud-activity'

test.each([
  [undefined, 15_000],
  [{ state: 'idle', backgroundJobs: [] }, 15_000],
  [{ state: 'idle', backgroundLanes: [{ kind: 'dreaming' }] }, 4000],
  [{ state: 'working' }, 4000],
])('an agent that does %j is asked after every %d ms', (activity, period) => {
  expect(cloudActivityPollMs(activity)).toBe(period)
})
