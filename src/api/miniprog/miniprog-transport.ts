import { getHost } from '@/platform/host'
import { NATIVE_TIME_LIMITS } from '../http/native-http'
import { headerIn, type PlainHeaders } from '../http/plain-headers'

export interface MiniprogAnswer {
  status: number
  /** Without parameters such as the character set. */
  mediaType: string
  /** Bytes, but the value itself where a phone has read the server's JSON already. */
  body: unknown
}

/** Sends bytes as they are and anything else as JSON. */
export async function sendToMiniprogService(
  method: string,
  url: string,
  headers: PlainHeaders,
  content?: unknown,
): Promise<MiniprogAnswer> {
  const sent = content instanceof Uint8Array ? new Uint8Array(content) : JSON.stringify(content)
  const http = getHost().http
  if (!http) {
    const response = await fetch(url, { method, headers, cache: 'no-store', body: sent })
    const mediaType = mediaTypeOf(response.headers.get('Content-Type'))
    return {
      status: response.status,
      mediaType,
      body: new Uint8Array(await response.arrayBuffer()),
    }
  }
  const data = typeof sent === 'string' ? JSON.parse(sent) : sent
  const request = { method, url, headers, data, ...NATIVE_TIME_LIMITS }
  const answer = await http.request({ ...request, responseType: 'arraybuffer' })
  const mediaType = mediaTypeOf(headerIn(answer.headers, 'Content-Type'))
  return { status: answer.status, mediaType, body: answer.data }
}

const mediaTypeOf = (contentType: string | null) => contentType?.split(';')[0]?.trim() ?? ''
