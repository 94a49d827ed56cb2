export interface NativeHttpRequest {
  url: string
  method: string
  headers: Record<string, string>
  /** An object is sent as JSON. */
  data?: unknown
  responseType?: 'json' | 'arraybuffer' | 'text'
  connectTimeoutMs?: number
  readTimeoutMs?: number
}

export interface NativeHttpAnswer {
  status: number
  headers: Record<string, string>
  /** An object when the server declared JSON, base64 text for "arraybuffer", else text. */
  data: unknown
}

/** Requests sent by the phone's system instead of the web view: no cross-origin rules apply. */
export interface NativeHttp {
  request(request: NativeHttpRequest): Promise<NativeHttpAnswer>
}
