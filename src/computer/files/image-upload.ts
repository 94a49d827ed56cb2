import { type CloudAuth, cloudAuthHeaders } from '@/api/http/client-headers'
import { joinServerUrl } from '@/api/http/server-url'
import { asText, finiteNumber, isRecord, parseJson } from '@/foundation/values/json-values'
import { COMPUTER_TEXTS } from '../computer-texts'
import type { HarnessImageRef } from '../link/harness-records'

export const HARNESS_IMAGE_MIME_TYPES = ['image/jpeg', 'image/png', 'image/webp', 'image/gif']
const MAX_BYTES = 10_485_760

interface ImageUpload extends CloudAuth {
  bytes: Blob
  mimeType: string
  fileName?: string
  signal?: AbortSignal
  onProgress?: (sent: number, total: number) => void
}

/** Hands an image to the server. A message to the computer only names it. */
export async function uploadHarnessImage(upload: ImageUpload): Promise<HarnessImageRef> {
  const { bytes, mimeType, fileName } = upload
  if (!HARNESS_IMAGE_MIME_TYPES.includes(mimeType)) throw new Error(COMPUTER_TEXTS.imageFormats)
  if (bytes.size > MAX_BYTES) throw new Error(COMPUTER_TEXTS.imageTooLarge)
  const form = new FormData()
  form.append('file', new Blob([bytes], { type: mimeType }), fileName || 'image')

  const { status, payload } = await postHarnessImage(upload, form)
  const answer = isRecord(payload) ? payload : {}
  if (status === 404 || status === 501) throw new Error(COMPUTER_TEXTS.uploadUnsupported)
  if (status < 200 || status > 299) {
    throw new Error(asText(answer.message) || `图片上传失败（${status}）`)
  }
  const ref = asText(answer.ref)
  if (!ref) throw new Error(COMPUTER_TEXTS.uploadWithoutRef)
  const name = asText(answer.fileName) ?? fileName
  return {
    id: asText(answer.id) || crypto.randomUUID(),
    ref,
    mimeType: asText(answer.mimeType) || mimeType,
    ...(name !== undefined && { fileName: name }),
    bytes: finiteNumber(answer.bytes) ?? bytes.size,
  }
}

/** By an XMLHttpRequest, the only way by which a web view tells how much has gone out. */
function postHarnessImage(
  { signal, onProgress, ...auth }: ImageUpload,
  form: FormData,
): Promise<{ status: number; payload: unknown }> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest()
    const abort = () => {
      request.abort()
      reject(new DOMException('Upload aborted', 'AbortError'))
    }
    if (signal?.aborted) {
      abort()
      return
    }
    signal?.addEventListener('abort', abort, { once: true })
    request.open('POST', joinServerUrl(auth.webUrl, '/api/harness/v1/images'))
    for (const [name, value] of Object.entries(cloudAuthHeaders(auth))) {
      request.setRequestHeader(name, value)
    }
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      if (lengthComputable && !signal?.aborted) onProgress?.(loaded, total)
    }
    request.onload = () =>
      resolve({ status: request.status, payload: parseJson(request.responseText) ?? null })
    request.onerror = () => reject(new Error(COMPUTER_TEXTS.uploadFailed))
    request.onloadend = () => signal?.removeEventListener('abort', abort)
    request.send(form)
  })
}
