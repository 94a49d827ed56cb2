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
import type { MobileClient } from '../mobile-client'
import { isSignedInWith } from './auth-records'

export interface CreditGrantMembers {
  listCreditGrants(options?: { includeDismissed?: boolean }): Promise<CreditGrantList | null>
  getCreditGrantDetail(grantId: string): Promise<CreditGrantDetail | null>
  claimCreditGrant(grantId: string): Promise<CreditGrantClaimResult>
  dismissCreditGrant(grantId: string, action?: string): Promise<boolean>
}

export function creditGrantMembers(
  client: Pick<MobileClient, 'authState' | 'refreshUserData' | '_changeAuth' | '_getAccountAuth'>,
): CreditGrantMembers {
  const grantsWithout = (grantId: string) =>
    removeCreditGrantFromList(client.authState.creditGrants ?? null, grantId)

  function adoptClaim(grantId: string, { credit }: CreditGrantClaimResult & { success: true }) {
    const { user } = client.authState
    if (!user) return
    client._changeAuth({
      user: { ...user, credit: credit.total, credits: credit },
      creditGrants: grantsWithout(grantId),
    })
  }

  return {
    async listCreditGrants(options) {
      const auth = client._getAccountAuth()
      if (!auth) return null
      const creditGrants = await fetchCreditGrants(auth, options)
      if (creditGrants && isSignedInWith(client.authState, auth)) {
        client._changeAuth({ creditGrants })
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
      if (!isSignedInWith(client.authState, auth)) return result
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
      if (done && action === 'never_remind' && isSignedInWith(client.authState, auth)) {
        client._changeAuth({ creditGrants: grantsWithout(grantId) })
      }
      return done
    },
  }
}
