import { type ReceivedMessage, readMessages } from '@/foundation/records/message-reader'
import { asBoolean, asText, isRecord, nonEmptyTrimmed } from '@/foundation/values/json-values'
import { recordReader } from '@/foundation/values/record-reader'
import { CloudChatApiError } from '../chat/cloud-chat-records'
import { cloudChatFailure, requestCloudChat } from '../chat/cloud-chat-request'
import { type CloudAuth, cloudAuthHeaders } from '../http/client-headers'
import { request } from '../http/request'
import { joinServerUrl } from '../http/server-url'

/** A conversation that somebody shared by a link. */
export interface ShareRecord {
  title?: string
  isOwner?: boolean
  allowFork?: boolean
  canFork?: boolean
  messages: ReceivedMessage[]
}

const readShare = recordReader<ShareRecord>(
  { messages: readMessages },
  { title: asText, isOwner: asBoolean, allowFork: asBoolean, canFork: asBoolean },
)

const UNDER_REVIEW_CODE = 'SHARE_UNDER_REVIEW'
const UNDER_REVIEW_TEXT = '该分享暂不可查看'

const sharePath = (token: string, rest = '') => `/api/shares/${encodeURIComponent(token)}${rest}`

/** Anyone with the link may read; a signed-in reader also learns what they may do with it. */
export async function fetchShare(
  webUrl: string,
  token: string,
  auth?: CloudAuth | null,
): Promise<ShareRecord> {
  const headers = auth?.accessToken ? cloudAuthHeaders(auth) : {}
  const result = await request({ url: joinServerUrl(webUrl, sharePath(token)), headers })
  if (!result.ok) {
    const failure = cloudChatFailure(result, 'Share not found')
    throw isShareUnderReviewError(failure)
      ? new CloudChatApiError(UNDER_REVIEW_TEXT, failure.status, failure.code)
      : failure
  }
  const share = readShare(result.data)
  if (!share) throw new CloudChatApiError('Invalid share payload', 0)
  return share
}

export function isShareUnderReviewError(error: unknown): boolean {
  if (error instanceof CloudChatApiError && error.code === UNDER_REVIEW_CODE) return true
  return error instanceof Error && error.message.includes(UNDER_REVIEW_TEXT)
}

export function canForkShare({ canFork, isOwner, allowFork }: ShareRecord): boolean {
  return canFork ?? (!isOwner && allowFork === true)
}

interface ShareForkResult {
  /** The new cloud chat. */
  sessionId: string
  target: 'cloud'
  path?: string
}

export async function postShareFork(auth: CloudAuth, token: string): Promise<ShareForkResult> {
  const answer = await requestCloudChat<{ sessionId?: unknown; path?: string }>(auth, {
    method: 'POST',
    path: sharePath(token, '/fork'),
    body: { target: 'cloud' },
    failure: 'Fork failed',
  })
  const sessionId = nonEmptyTrimmed(answer.sessionId)
  if (!sessionId) throw new CloudChatApiError('Fork response missing sessionId', 0)
  return { sessionId, target: 'cloud', path: answer.path }
}

/** Anyone with the link may see its images, so this goes without a sign-in. */
export async function resolveShareMediaUrl(
  webUrl: string,
  token: string,
  ref: string,
): Promise<string> {
  const url = joinServerUrl(webUrl, sharePath(token, '/media/resolve'))
  const result = await request({ method: 'POST', url, body: { ref } })
  const mediaUrl = isRecord(result.data) ? nonEmptyTrimmed(result.data.url) : undefined
  if (!result.ok || !mediaUrl) throw cloudChatFailure(result, 'Media resolve failed')
  return mediaUrl
}
