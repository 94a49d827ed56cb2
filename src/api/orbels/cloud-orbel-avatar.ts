import { type CloudAuth, cloudAuthHeaders } from '../http/client-headers'
import { joinServerUrl } from '../http/server-url'
import { type PictureFile, pictureForm, requestAvatar } from '../media/avatar-request'
import type { AvatarState } from '../media/avatar-state'
import type { CloudOrbelRecord } from './cloud-orbel-records'
import { CloudOrbelApiError, orbelsPath, requestOrbels } from './cloud-orbel-request'
import { orbelOrThrow } from './cloud-orbels'

export async function postCloudOrbelAvatar(
  auth: CloudAuth,
  orbelId: string,
  file: PictureFile,
): Promise<AvatarState> {
  const url = joinServerUrl(auth.webUrl, orbelsPath(orbelId, '/avatar'))
  const upload = { url, headers: cloudAuthHeaders(auth), body: pictureForm(file) }
  const result = await requestAvatar({ method: 'POST', ...upload }, 'Avatar upload failed')
  if (result.ok) return result.avatar
  throw new CloudOrbelApiError(result.error, result.status, result.code)
}

/** Brings back the figure or portrait that the picture stood for. */
export async function removeCloudOrbelAvatar(
  auth: CloudAuth,
  id: string,
): Promise<CloudOrbelRecord> {
  const answer = await requestOrbels(auth, 'DELETE', orbelsPath(id, '/avatar'))
  return orbelOrThrow(answer, 'clear-avatar')
}
