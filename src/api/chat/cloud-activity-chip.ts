import type { CloudAgentActivity, CloudBackgroundLane, CloudJob } from './cloud-chat-records'

/** What a chat shows of its agent's work beyond the reply on screen. */
export interface CloudActivityChip {
  kind: 'hidden' | 'background' | 'working'
  jobs: CloudJob[]
  lanes: CloudBackgroundLane[]
}

export function resolveCloudActivityChip({
  activity,
  streaming,
  pendingAskUser,
}: {
  activity?: CloudAgentActivity
  /** A reply is being shown live. */
  streaming: boolean
  pendingAskUser: boolean
}): CloudActivityChip {
  const jobs = activity?.backgroundJobs ?? []
  const lanes = activity?.backgroundLanes ?? []
  const isWorking = !!activity?.foregroundTurn && activity.state === 'working' && !pendingAskUser
  if (streaming) return { kind: 'hidden', jobs, lanes }
  if (jobs.length + lanes.length > 0) return { kind: 'background', jobs, lanes }
  return { kind: isWorking ? 'working' : 'hidden', jobs, lanes }
}
