import { expect, it } from 'vitest'
import { resolveCloudActivityChip } from './cloud-activity-chip'
import type { CloudAgentActivity } from './cloud-chat-records'

const job = { id: 'j', status: 'running' }
const lane = { kind: 'paperclip' }
const working = { state: 'working', foregroundTurn: { turnId: 't' } }

interface Situation {
  activity?: CloudAgentActivity
  streaming?: boolean
  pendingAskUser?: boolean
}

it.each<[string, Situation]>([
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
