import { currentDeviceId } from '@/api/account/device-identity'
import {
  type FeedbackResult,
  fetchFeedbackFeed,
  fetchFeedbackIssue,
  fetchMyFeedback,
  postFeedbackIssue,
  postFeedbackReply,
  removeFeedbackIssue,
} from '@/api/feedback/feedback'
import type {
  FeedbackFeed,
  FeedbackIssue,
  FeedbackIssueDetail,
} from '@/api/feedback/feedback-records'
import type { CloudAuth } from '@/api/http/client-headers'
import type { Account } from '../account/account'

type FeedbackAnswer<Data> = Promise<
  ({ ok: true } & Data) | { ok: false; error: string; code?: string }
>

export interface FeedbackMembers {
  listFeedbackFeed(): Promise<FeedbackFeed>
  listMyFeedback(): Promise<FeedbackIssue[]>
  getFeedbackDetail(issueId: string): Promise<FeedbackIssueDetail | null>
  createFeedback(input: object): FeedbackAnswer<{ issue: FeedbackIssue }>
  replyFeedback(issueId: string, input: object): FeedbackAnswer<{ reply: object }>
  deleteFeedback(issueId: string): FeedbackAnswer<unknown>
}

export function feedbackMembers(account: Account): FeedbackMembers {
  const readerAuth = () => ({
    webUrl: account.serverUrl,
    accessToken: account.state.accessToken,
    deviceId: currentDeviceId(),
  })

  async function writeFeedback<Data>(
    write: (auth: CloudAuth) => Promise<FeedbackResult<Data>>,
  ): FeedbackAnswer<Data> {
    const auth = account.auth()
    if (!auth) return { ok: false, error: 'Not signed in', code: 'AUTH_MISSING' }
    const result = await write(auth)
    return result.ok ? result : { ok: false, error: result.error.error, code: result.error.code }
  }

  return {
    listFeedbackFeed: () => fetchFeedbackFeed(readerAuth()),

    async listMyFeedback() {
      const auth = account.auth()
      if (!auth) throw new Error('Not signed in')
      const result = await fetchMyFeedback(auth)
      if (!result.ok) throw new Error(result.error.error)
      return result.items
    },

    async getFeedbackDetail(issueId) {
      const result = await fetchFeedbackIssue(readerAuth(), issueId)
      return result.ok ? result.issue : null
    },

    createFeedback: (input) => writeFeedback((auth) => postFeedbackIssue(auth, input)),
    replyFeedback: (issueId, input) =>
      writeFeedback((auth) => postFeedbackReply(auth, issueId, input)),
    deleteFeedback: (issueId) => writeFeedback((auth) => removeFeedbackIssue(auth, issueId)),
  }
}
