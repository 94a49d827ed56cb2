import { type CloudAuth, cloudAuthHeaders } from '../http/client-headers'
import { joinServerUrl } from '../http/server-url'
import {
  type AvatarApiResult,
  type PictureFile,
  pictureForm,
  requestAvatar,
} from './avatar-request'

const AVATAR_UPLOAD_MAX_BYTES = 2 * 1024 * 1024

const avatarUrl = (auth: CloudAuth) => joinServerUrl(auth.webUrl, '/api/client/avatar')
const avatarHeaders = (auth: CloudAuth) => cloudAuthHeaders(auth, { Accept: 'application/json' })

/** The signed-in user's avatar. */
export function fetchOwnAvatar(auth: CloudAuth): Promise<AvatarApiResult> {
  return requestAvatar(
    { url: avatarUrl(auth), headers: avatarHeaders(auth) },
    'Failed to load avatar',
  )
}

export async function postOwnAvatar(
  auth: CloudAuth,
  file: PictureFile & { bytes: Uint8Array<ArrayBuffer> },
): Promise<AvatarApiResult> {
  if (file.bytes.byteLength > AVATAR_UPLOAD_MAX_BYTES) {
    return { ok: false, status: 400, code: 'FILE_TOO_LARGE', error: 'File too large' }
  }
  const upload = { url: avatarUrl(auth), headers: avatarHeaders(auth), body: pictureForm(file) }
  return requestAvatar({ method: 'POST', ...upload }, 'Avatar upload failed')
}
