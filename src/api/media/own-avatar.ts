import { asPlainObject, asText } from '@/foundation/values/json-values'
import { type CloudAuth, cloudAuthHeaders } from '../http/client-headers'
import { errorMessageOrNetworkError } from '../http/fetch-errors'
import { fetchJson } from '../http/fetch-json'
import { serverErrorText } from '../http/http-result'
import { joinServerUrl } from '../http/server-url'
import { type AvatarState, normalizeAvatarState } from './avatar-state'
import { type PictureFile, pictureForm } from './picture-form'

const AVATAR_UPLOAD_MAX_BYTES = 2 * 1024 * 1024

export type AvatarApiResult =
  { ok: true; avatar: AvatarState } | { ok: false; status: number; error: string; code?: string }

/** The signed-in user's avatar. */
export function fetchOwnAvatar(auth: CloudAuth): Promise<AvatarApiResult> {
  return requestAvatar(auth, {}, 'Failed to load avatar')
}

export async function postOwnAvatar(
  auth: CloudAuth,
  file: PictureFile & { bytes: Uint8Array<ArrayBuffer> },
): Promise<AvatarApiResult> {
  if (file.bytes.byteLength > AVATAR_UPLOAD_MAX_BYTES) {
    return { ok: false, status: 400, code: 'FILE_TOO_LARGE', error: 'File too large' }
  }
  const upload = { method: 'POST', body: pictureForm(file) }
  return requestAvatar(auth, upload, 'Avatar upload failed')
}

async function requestAvatar(
  auth: CloudAuth,
  request: RequestInit,
  fixedText: string,
): Promise<AvatarApiResult> {
  try {
    const url = joinServerUrl(auth.webUrl, '/api/client/avatar')
    const headers = cloudAuthHeaders(auth, { Accept: 'application/json' })
    const { ok, status, data } = await fetchJson(url, { ...request, headers })
    if (!ok) {
      const error = serverErrorText(data) ?? `${fixedText} (${status})`
      return { ok, status, error, code: asText(asPlainObject(data)?.code) }
    }
    const avatar = normalizeAvatarState(data)
    return avatar ? { ok, avatar } : { ok: false, status, error: 'Invalid avatar response' }
  } catch (error) {
    return { ok: false, status: 0, error: errorMessageOrNetworkError(error) }
  }
}
