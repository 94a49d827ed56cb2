import {
  type CreditAccountType,
  type CreditGrantOffer,
  sortCreditGrants,
} from '@/api/grants/credit-grant-records'
import type { Translate } from '@/foundation/i18n/translate'

/** The first offer to show in this way, passing over those that the user has closed. */
export function pickCreditGrantOffer(
  offers: CreditGrantOffer[],
  style: 'banner' | 'modal',
  closedIds: ReadonlySet<string>,
): CreditGrantOffer | undefined {
  return sortCreditGrants(offers).find(
    ({ id, dismissed, uiStyle = 'banner' }) =>
      !closedIds.has(id) && !dismissed && uiStyle === style,
  )
}

export function creditGrantAmountLabel(
  amount: number,
  accountType: CreditAccountType,
  t: Translate,
): string {
  return t('credit_grant.amount_label', {
    amount: Number.isInteger(amount) ? amount : amount.toFixed(2),
    account: t(
      accountType === 'monthly' ? 'credit_grant.account_monthly' : 'credit_grant.account_permanent',
    ),
  })
}
