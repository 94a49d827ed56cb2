import { expect, it } from 'vitest'
import { resolveCloudActivityChip } from './cloud-activity-chip'

const job = { id: 'j', status: 'running' }
const lane = { kind: 'paperclip' }
const working = { state: 'working', foregroundTurn: { turnId: 't' } }

it.each([
  ['hidden', { activity: { ...working, backgroundJobs: [job] }, streaming: true }],
  ['background', { activity: { ...working, backgroundJobs: [job] } }],
  ['background', { activity: { backgroundLanes: [lane] }, pendingAskUser: true }],
  ['working', { activity: working }],
  ['hidden', { activity: working, pendingAskUser: true }],
  ['hidden', { activity: { ...working, state: 'idle' } }],
  ['hidden', {}],
])('is %s for %j', (kind, situation) => {
  const chip = resolveCloudActivityChip({ streaming: false, pendingAskUser: false, ...situation })
  expect(chip).toEqual({
    kind,
    jobs: situation.activity?.backgroundJobs ?? [],
    lanes: situation.activity?.backgroundLanes ?? [],
  })
})
