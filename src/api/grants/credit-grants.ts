import { asPlainObject } from '@/foundation/values/json-values'
import { type CloudAuth, cloudAuthHeaders, cloudJsonHeaders } from '../http/client-headers'
import { fetchAnswer } from '../http/request'
import { joinServerUrl } from '../http/server-url'
import {
  type CreditGrantClaimResult,
  type CreditGrantDetail,
  type CreditGrantList,
  normalizeCreditGrantClaim,
  normalizeCreditGrantDetail,
  normalizeCreditGrantList,
} from './credit-grant-records'

function grantsUrl(auth: CloudAuth, id?: string, action = ''): string {
  const grant = id === undefined ? '' : `/${encodeURIComponent(id)}${action}`
  return joinServerUrl(auth.webUrl, `/api/client/credit-grants${grant}`)
}

/** Null when the server refuses; these calls throw when it can't be reached. */
export async function fetchCreditGrants(
  auth: CloudAuth,
  { includeDismissed = false } = {},
): Promise<CreditGrantList | null> {
  const url = grantsUrl(auth) + (includeDismissed ? '?includeDismissed=1' : '')
  const { ok, data } = await fetchAnswer({ url, headers: cloudAuthHeaders(auth) })
  const list = ok ? normalizeCreditGrantList(data) : null
  return list && { ...list, count: list.items.length }
}

export async function fetchCreditGrantDetail(
  auth: CloudAuth,
  id: string,
): Promise<CreditGrantDetail | null> {
  const { ok, data } = await fetchAnswer({
    url: grantsUrl(auth, id),
    headers: cloudAuthHeaders(auth),
  })
  return ok ? normalizeCreditGrantDetail(data) : null
}

/** A silent server must not hold the user, whom nothing lets out of the dialog meanwhile. */
const CLAIM_LIMIT_MS = 60_000

export async function postCreditGrantClaim(
  auth: CloudAuth,
  id: string,
): Promise<CreditGrantClaimResult> {
  const { status, data } = await fetchAnswer({
    method: 'POST',
    url: grantsUrl(auth, id, '/claim'),
    headers: cloudAuthHeaders(auth),
    timeLimitMs: CLAIM_LIMIT_MS,
  })
  return normalizeCreditGrantClaim(data, status)
}

/** Asks never to be reminded of the grant again, and tells whether that is settled. */
export async function postCreditGrantDismiss(
  auth: CloudAuth,
  id: string,
  action = 'never_remind',
): Promise<boolean> {
  const { ok, data } = await fetchAnswer({
    method: 'POST',
    url: grantsUrl(auth, id, '/dismiss'),
    headers: cloudJsonHeaders(auth),
    body: { action, deviceId: auth.deviceId },
  })
  return ok && asPlainObject(data)?.success === true
}
