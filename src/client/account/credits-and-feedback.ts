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
import {
  type CreditGrantClaimResult,
  type CreditGrantDetail,
  type CreditGrantList,
  removeCreditGrantFromList,
} from '@/api/grants/credit-grant-records'
import {
  fetchCreditGrantDetail,
  fetchCreditGrants,
  postCreditGrantClaim,
  postCreditGrantDismiss,
} from '@/api/grants/credit-grants'
import type { CloudAuth } from '@/api/http/client-headers'
import type { MobileClient } from '../mobile-client'

type FeedbackAnswer<Data> = Promise<
  ({ ok: true } & Data) | { ok: false; error: string; code?: string }
>

export interface CreditsAndFeedbackMembers {
  listCreditGrants(options?: { includeDismissed?: boolean }): Promise<CreditGrantList | null>
  getCreditGrantDetail(grantId: string): Promise<CreditGrantDetail | null>
  claimCreditGrant(grantId: string): Promise<CreditGrantClaimResult>
  dismissCreditGrant(grantId: string, action?: string): Promise<boolean>
  listFeedbackFeed(): Promise<FeedbackFeed>
  listMyFeedback(): Promise<FeedbackIssue[]>
  getFeedbackDetail(issueId: string): Promise<FeedbackIssueDetail | null>
  createFeedback(input: object): FeedbackAnswer<{ issue: FeedbackIssue }>
  replyFeedback(issueId: string, input: object): FeedbackAnswer<{ reply: object }>
  deleteFeedback(issueId: string): FeedbackAnswer<unknown>
}

export function creditsAndFeedbackMembers(
  client: Pick<
    MobileClient,
    'authState' | 'getServerUrl' | 'refreshUserData' | '_getAccountAuth' | '_notifyAuth'
  >,
): CreditsAndFeedbackMembers {
  const readerAuth = () => ({
    webUrl: client.getServerUrl(),
    accessToken: client.authState.accessToken,
    deviceId: currentDeviceId(),
  })

  /** An answer that comes after a change of account says nothing of the next one. */
  const isSignedIn = (auth: CloudAuth) => client.authState.accessToken === auth.accessToken

  function forgetGrant(grantId: string): void {
    const creditGrants = removeCreditGrantFromList(client.authState.creditGrants ?? null, grantId)
    client.authState = { ...client.authState, creditGrants }
  }

  function adoptClaim(grantId: string, { credit }: CreditGrantClaimResult & { success: true }) {
    const { user } = client.authState
    if (!user) return
    client.authState = {
      ...client.authState,
      user: { ...user, credit: credit.total, credits: credit },
    }
    forgetGrant(grantId)
    client._notifyAuth()
  }

  async function writeFeedback<Data>(
    write: (auth: CloudAuth) => Promise<FeedbackResult<Data>>,
  ): FeedbackAnswer<Data> {
    const auth = client._getAccountAuth()
    if (!auth) return { ok: false, error: 'Not signed in', code: 'AUTH_MISSING' }
    const result = await write(auth)
    return result.ok ? result : { ok: false, error: result.error.error, code: result.error.code }
  }

  return {
    async listCreditGrants(options) {
      const auth = client._getAccountAuth()
      if (!auth) return null
      const creditGrants = await fetchCreditGrants(auth, options)
      if (creditGrants && isSignedIn(auth)) {
        client.authState = { ...client.authState, creditGrants }
        client._notifyAuth()
      }
      return creditGrants
    },

    async getCreditGrantDetail(grantId) {
      const auth = client._getAccountAuth()
      return auth && fetchCreditGrantDetail(auth, grantId)
    },

    async claimCreditGrant(grantId) {
      const auth = client._getAccountAuth()
      if (!auth) return { success: false, error: 'Not signed in', status: 401 }
      const result = await postCreditGrantClaim(auth, grantId)
      if (!isSignedIn(auth)) return result
      if (result.success) adoptClaim(grantId, result)
      else if (result.code === 'CLAIM_ALREADY_DONE' || result.status === 409) {
        await client.refreshUserData()
      }
      return result
    },

    async dismissCreditGrant(grantId, action = 'never_remind') {
      const auth = client._getAccountAuth()
      if (!auth) return false
      const done = await postCreditGrantDismiss(auth, grantId, action)
      if (done && action === 'never_remind' && isSignedIn(auth)) {
        forgetGrant(grantId)
        client._notifyAuth()
      }
      return done
    },

    listFeedbackFeed: () => fetchFeedbackFeed(readerAuth()),

    async listMyFeedback() {
      const auth = client._getAccountAuth()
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
