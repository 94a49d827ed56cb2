import type { NativeHttp } from './host'

/** For tests: answers as a phone's system does, with a value when the server declares JSON. */
export const stubNativeHttp: NativeHttp = {
  async request({ url, method, headers, data }) {
    const response = await fetch(url, { method, headers, body: JSON.stringify(data) })
    const text = await response.text()
    const isJson = response.headers.get('content-type')?.includes('json') && text !== ''
    return {
      status: response.status,
      headers: Object.fromEntries(response.headers),
      data: isJson ? JSON.parse(text) : text,
    }
  },
}
