import { asPlainObject, asText } from '@/foundation/values/json-values'
import { errorMessageOrNetworkError } from '../http/fetch-errors'
import { serverErrorText } from '../http/http-result'
import { fetchAnswer, type HttpRequest } from '../http/request'
import { type AvatarState, normalizeAvatarState } from './avatar-state'

export type AvatarApiResult =
  { ok: true; avatar: AvatarState } | { ok: false; status: number; error: string; code?: string }

/** Never throws. The fixed text serves when the server doesn't say why it refused. */
export async function requestAvatar(
  request: HttpRequest,
  fixedText: string,
): Promise<AvatarApiResult> {
  try {
    const { ok, status, data } = await fetchAnswer(request)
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

export interface PictureFile {
  bytes: BlobPart
  mimeType?: string
  fileName?: string
}

/** The form in which pictures are uploaded. Its content type is left to the request. */
export function pictureForm({ bytes, mimeType, fileName }: PictureFile): FormData {
  const type = !mimeType || mimeType === 'image/jpg' ? 'image/jpeg' : mimeType
  const form = new FormData()
  form.append('file', new Blob([bytes], { type }), fileName || 'avatar.jpg')
  return form
}
