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
import type { Account } from '../account/account'

export interface CreditGrantMembers {
  listCreditGrants(options?: { includeDismissed?: boolean }): Promise<CreditGrantList | null>
  getCreditGrantDetail(grantId: string): Promise<CreditGrantDetail | null>
  claimCreditGrant(grantId: string): Promise<CreditGrantClaimResult>
  dismissCreditGrant(grantId: string, action?: string): Promise<boolean>
}

export function creditGrantMembers(
  account: Account,
  refreshUserData: () => Promise<unknown>,
): CreditGrantMembers {
  const grantsWithout = (grantId: string) =>
    removeCreditGrantFromList(account.state.creditGrants ?? null, grantId)

  function adoptClaim(grantId: string, { credit }: CreditGrantClaimResult & { success: true }) {
    const { user } = account.state
    if (!user) return
    account.change({
      user: { ...user, credit: credit.total, credits: credit },
      creditGrants: grantsWithout(grantId),
    })
  }

  return {
    async listCreditGrants(options) {
      const auth = account.auth()
      if (!auth) return null
      const creditGrants = await fetchCreditGrants(auth, options)
      if (creditGrants && account.isSignedInWith(auth)) {
        // The account holds what the user is reminded of.
        const items = creditGrants.items.filter(({ dismissed }) => !dismissed)
        account.change({ creditGrants: { count: items.length, items } })
      }
      return creditGrants
    },

    async getCreditGrantDetail(grantId) {
      const auth = account.auth()
      return auth && fetchCreditGrantDetail(auth, grantId)
    },

    async claimCreditGrant(grantId) {
      const auth = account.auth()
      if (!auth) return { success: false, error: 'Not signed in', status: 401 }
      const result = await postCreditGrantClaim(auth, grantId)
      if (!account.isSignedInWith(auth)) return result
      if (result.success) adoptClaim(grantId, result)
      else if (result.code === 'CLAIM_ALREADY_DONE' || result.status === 409) {
        await refreshUserData()
      }
      return result
    },

    async dismissCreditGrant(grantId, action = 'never_remind') {
      const auth = account.auth()
      if (!auth) return false
      const done = await postCreditGrantDismiss(auth, grantId, action)
      if (done && action === 'never_remind' && account.isSignedInWith(auth)) {
        account.change({ creditGrants: grantsWithout(grantId) })
      }
      return done
    },
  }
}
