import { asPlainObject, asText, type JsonObject } from '@/foundation/values/json-values'
import { type CloudAuth, withClientHeaders } from '../http/client-headers'
import { fetchAnswer, type Method } from '../http/request'
import { joinServerUrl } from '../http/server-url'
import {
  type FeedbackFeed,
  type FeedbackIssue,
  type FeedbackIssueDetail,
  normalizeFeedbackFeed,
  normalizeFeedbackIssue,
  normalizeFeedbackIssueDetail,
} from './feedback-records'

/** Reading what others wrote needs no account. */
type ReaderAuth = Pick<CloudAuth, 'webUrl' | 'deviceId'> & { accessToken?: string | null }

export type FeedbackResult<Data> =
  ({ ok: true } & Data) | { ok: false; error: { error: string; code?: string; status: number } }

async function requestFeedback(auth: ReaderAuth, method: Method, path = '', body?: unknown) {
  const headers: Record<string, string> = {}
  if (auth.accessToken) headers.Authorization = `Bearer ${auth.accessToken}`
  if (body !== undefined) headers['Content-Type'] = 'application/json'
  const { ok, status, data } = await fetchAnswer({
    method,
    url: joinServerUrl(auth.webUrl, `/api/feedback${path}`),
    headers: withClientHeaders(headers, auth.deviceId),
    body,
  })
  return { ok, status, answer: asPlainObject(data) ?? {} }
}

function failure(status: number, fixedText: string, answer: JsonObject = {}) {
  const error = asText(answer.error) || fixedText
  return { ok: false as const, error: { error, code: asText(answer.code), status } }
}

const pathOf = (id: string) => `/${encodeURIComponent(id)}`

export async function fetchFeedbackFeed(auth: ReaderAuth): Promise<FeedbackFeed> {
  const { ok, answer } = await requestFeedback(auth, 'GET', `?t=${Date.now()}`)
  return normalizeFeedbackFeed(answer, ok)
}

export async function fetchMyFeedback(
  auth: CloudAuth,
): Promise<FeedbackResult<{ items: FeedbackIssue[] }>> {
  const { ok, status, answer } = await requestFeedback(auth, 'GET', '/mine')
  if (!ok) return failure(status, 'Could not load your feedback.', answer)
  return { ok, items: normalizeFeedbackFeed(answer, ok).items }
}

export async function fetchFeedbackIssue(
  auth: ReaderAuth,
  id: string,
): Promise<FeedbackResult<{ issue: FeedbackIssueDetail }>> {
  const { ok, status, answer } = await requestFeedback(auth, 'GET', pathOf(id))
  if (!ok) return failure(status, 'Issue not found.', answer)
  const issue = normalizeFeedbackIssueDetail(answer.issue ?? answer)
  return issue ? { ok, issue } : failure(status, 'Invalid issue payload.')
}

export async function postFeedbackIssue(
  auth: CloudAuth,
  input: object,
): Promise<FeedbackResult<{ issue: FeedbackIssue }>> {
  const { ok, status, answer } = await requestFeedback(auth, 'POST', '', input)
  if (!ok) return failure(status, 'Could not create feedback.', answer)
  const issue = normalizeFeedbackIssue(answer.issue)
  return issue ? { ok, issue } : failure(status, 'Invalid issue payload.')
}

export async function postFeedbackReply(
  auth: CloudAuth,
  issueId: string,
  input: object,
): Promise<FeedbackResult<{ reply: JsonObject }>> {
  const { ok, status, answer } = await requestFeedback(
    auth,
    'POST',
    `${pathOf(issueId)}/replies`,
    input,
  )
  if (!ok) return failure(status, 'Could not post reply.', answer)
  const reply = asPlainObject(answer.reply)
  return asText(reply?.id) && reply ? { ok, reply } : failure(status, 'Invalid reply payload.')
}

export async function removeFeedbackIssue(
  auth: CloudAuth,
  id: string,
): Promise<FeedbackResult<object>> {
  const { ok, status, answer } = await requestFeedback(auth, 'DELETE', pathOf(id))
  return ok ? { ok } : failure(status, 'Could not delete feedback.', answer)
}
