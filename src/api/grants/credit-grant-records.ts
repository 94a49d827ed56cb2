import {
  asList,
  asPlainObject,
  asText,
  finiteNumber,
  isRecord,
  type JsonObject,
  oneOf,
} from '@/foundation/values/json-values'

const UI_STYLES = ['banner', 'modal', 'silent'] as const

export type CreditAccountType = 'permanent' | 'monthly'

/** Credits that the user may claim until a deadline. */
export interface CreditGrantOffer {
  id: string
  summary: string
  amount: number
  accountType: CreditAccountType
  claimDeadline: string | null
  priority: number
  dismissed: boolean
  /** How the offer presents itself; absent counts as a banner. */
  uiStyle?: (typeof UI_STYLES)[number]
}

export interface CreditGrantList {
  count: number
  items: CreditGrantOffer[]
}

export interface CreditGrantDetail extends Omit<CreditGrantOffer, 'priority'> {
  detail: { title: string | null; body: string | null }
  claimWindowStart: string | null
  issuedAt: string
  /** Only a pending grant can be claimed. */
  status: string
  campaignId: string
}

export type CreditGrantClaimResult =
  | {
      success: true
      alreadyClaimed: boolean
      code?: string
      granted: { amount: number; accountType: CreditAccountType }
      credit: { total: number; monthly?: number; permanent?: number }
    }
  | { success: false; error: string; code?: string; status: number }

/** `count` may exceed the items: an account answer lists only the first few. */
export function normalizeCreditGrantList(value: unknown): CreditGrantList | null {
  if (!isRecord(value)) return null
  const items = asList(value.items).flatMap((item) => normalizeCreditGrantOffer(item) ?? [])
  return { count: finiteNumber(value.count) ?? items.length, items }
}

function normalizeCreditGrantOffer(value: unknown): CreditGrantOffer | null {
  const offer = asPlainObject(value)
  const terms = offer && readTerms(offer)
  if (!terms) return null
  return {
    ...terms,
    priority: finiteNumber(offer.priority) ?? 0,
    uiStyle: oneOf(offer.uiStyle, UI_STYLES),
  }
}

export function normalizeCreditGrantDetail(value: unknown): CreditGrantDetail | null {
  const grant = asPlainObject(value)
  const terms = grant && readTerms(grant)
  if (!terms) return null
  const detail = asPlainObject(grant.detail)
  return {
    ...terms,
    detail: { title: asText(detail?.title) ?? null, body: asText(detail?.body) ?? null },
    claimWindowStart: asText(grant.claimWindowStart) ?? null,
    issuedAt: asText(grant.issuedAt) ?? '',
    status: asText(grant.status) ?? 'pending',
    uiStyle: oneOf(grant.uiStyle, UI_STYLES) ?? 'banner',
    campaignId: asText(grant.campaignId) ?? '',
  }
}

/** What an offer and its detail have in common; null when it can't be shown. */
function readTerms(grant: JsonObject) {
  const id = asText(grant.id)
  const summary = asText(grant.summary)
  const amount = finiteNumber(grant.amount)
  if (id === undefined || summary === undefined || amount === undefined) return null
  return {
    id,
    summary,
    amount,
    accountType: readAccountType(grant.accountType),
    claimDeadline: asText(grant.claimDeadline) ?? null,
    dismissed: grant.dismissed === true,
  }
}

function readAccountType(value: unknown): CreditAccountType {
  return value === 'monthly' ? 'monthly' : 'permanent'
}

export function normalizeCreditGrantClaim(value: unknown, status: number): CreditGrantClaimResult {
  const answer = asPlainObject(value) ?? {}
  const code = asText(answer.code)
  const credit = asPlainObject(answer.credit)
  if (answer.success !== true || !credit) {
    return { success: false, error: asText(answer.error) || 'Claim failed', code, status }
  }
  const total = finiteNumber(credit.total)
  if (total === undefined) return { success: false, error: 'Invalid credit payload', status }
  const granted = asPlainObject(answer.granted)
  const amount = finiteNumber(granted?.amount)
  if (amount === undefined) return { success: false, error: 'Invalid granted payload', status }
  return {
    success: true,
    alreadyClaimed: answer.alreadyClaimed === true,
    code,
    granted: { amount, accountType: readAccountType(granted?.accountType) },
    credit: {
      total,
      monthly: finiteNumber(credit.monthly),
      permanent: finiteNumber(credit.permanent),
    },
  }
}

export function sortCreditGrants(offers: CreditGrantOffer[]): CreditGrantOffer[] {
  return [...offers].sort((a, b) => b.priority - a.priority || a.id.localeCompare(b.id))
}

export function creditGrantTitle(grant: CreditGrantDetail): string {
  const { title } = grant.detail
  return title?.trim() ? title : grant.summary
}

export function removeCreditGrantFromList(
  list: CreditGrantList | null,
  id: string,
): CreditGrantList | null {
  if (!list) return null
  const items = list.items.filter((offer) => offer.id !== id)
  return { count: Math.max(0, list.count - (list.items.length - items.length)), items }
}
