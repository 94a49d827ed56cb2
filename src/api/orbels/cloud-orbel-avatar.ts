import { asPlainObject, asText } from '@/foundation/values/json-values'
import { type CloudAuth, cloudAuthHeaders } from '../http/client-headers'
import { errorMessageOrNetworkError } from '../http/fetch-errors'
import { fetchJson } from '../http/fetch-json'
import { serverErrorText } from '../http/http-result'
import { joinServerUrl } from '../http/server-url'
import { type AvatarState, normalizeAvatarState } from '../media/avatar-state'
import { type PictureFile, pictureForm } from '../media/picture-form'
import type { CloudOrbelRecord } from './cloud-orbel-records'
import { CloudOrbelApiError, orbelsPath, requestOrbels } from './cloud-orbel-request'
import { orbelOrThrow } from './cloud-orbels'

export async function postCloudOrbelAvatar(
  auth: CloudAuth,
  orbelId: string,
  file: PictureFile,
): Promise<AvatarState> {
  const url = joinServerUrl(auth.webUrl, orbelsPath(orbelId, '/avatar'))
  const upload = { method: 'POST', headers: cloudAuthHeaders(auth), body: pictureForm(file) }
  const { ok, status, data } = await fetchJson(url, upload).catch((error) => {
    throw new CloudOrbelApiError(errorMessageOrNetworkError(error), 0)
  })
  if (!ok) {
    const text = serverErrorText(data) ?? `Avatar upload failed (${status})`
    throw new CloudOrbelApiError(text, status, asText(asPlainObject(data)?.code))
  }
  const avatar = normalizeAvatarState(data)
  if (avatar) return avatar
  throw new CloudOrbelApiError('Invalid avatar response', status)
}

/** Brings back the figure or portrait that the picture stood for. */
export async function removeCloudOrbelAvatar(
  auth: CloudAuth,
  id: string,
): Promise<CloudOrbelRecord> {
  const answer = await requestOrbels(auth, 'DELETE', orbelsPath(id, '/avatar'))
  return orbelOrThrow(answer, 'clear-avatar')
}
