import { CapacitorHttp } from '@capacitor/core'
import { fromBase64, toBase64 } from './files/base64'
import type { NativeHttp } from './native-http'
import { IS_ANDROID } from './platform-name'

export const deviceHttp: NativeHttp = {
  async request({ data, connectTimeoutMs, readTimeoutMs, responseType, ...request }) {
    const body =
      data instanceof Uint8Array ? { data: toBase64(data), dataType: 'file' as const } : { data }
    const answer = await CapacitorHttp.request({
      ...request,
      ...body,
      responseType,
      connectTimeout: connectTimeoutMs,
      readTimeout: readTimeoutMs,
      shouldEncodeUrlParams: false,
    })
    const { status, headers } = answer
    if (responseType !== 'arraybuffer' || typeof answer.data !== 'string') {
      return { status, headers, data: answer.data }
    }
    // Android gives the body of a failure as plain text, whatever was asked for.
    const isPlainText = IS_ANDROID && status >= 400
    const bytes = isPlainText ? new TextEncoder().encode(answer.data) : fromBase64(answer.data)
    return { status, headers, data: bytes }
  },
}
