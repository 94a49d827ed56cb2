import type { CloudAgentActivity } from '@/api/chat/cloud-chat-records'

const BUSY_POLL_MS = 4000
const IDLE_POLL_MS = 15_000

/** How often to ask after an open cloud chat: more often while its agent does something. */
export function cloudActivityPollMs(activity: CloudAgentActivity | null | undefined): number {
  const isBusy =
    activity &&
    (activity.state !== 'idle' ||
      activity.backgroundJobs?.length ||
      activity.backgroundLanes?.length)
  return isBusy ? BUSY_POLL_MS : IDLE_POLL_MS
}
