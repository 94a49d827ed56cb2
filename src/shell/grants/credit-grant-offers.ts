import {
  type CreditAccountType,
  type CreditGrantOffer,
  sortCreditGrants,
} from '@/api/grants/credit-grant-records'
import type { Locale } from '@/foundation/i18n/locale'
import type { Translate } from '@/foundation/i18n/translate'
import { formatDateTime } from '@/foundation/time/time-format'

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

/** Undefined for an offer without an end, or one that can't be read. */
export function claimDeadlineText(
  { claimDeadline }: Pick<CreditGrantOffer, 'claimDeadline'>,
  locale: Locale,
): string | undefined {
  const isDate = claimDeadline !== null && !Number.isNaN(Date.parse(claimDeadline))
  return isDate ? formatDateTime(claimDeadline, locale) : undefined
}
