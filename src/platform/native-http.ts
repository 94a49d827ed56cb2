interface NativeHttpRequest {
  url: string
  method: string
  headers: Record<string, string>
  /** Bytes are sent as they are, anything else as JSON or text, by its "Content-Type" header. */
  data?: unknown
  responseType?: 'json' | 'arraybuffer' | 'text'
  connectTimeoutMs?: number
  readTimeoutMs?: number
}

export interface NativeHttpAnswer {
  status: number
  headers: Record<string, string>
  /** A value when the server declared JSON, a `Uint8Array` for "arraybuffer", else text. */
  data: unknown
}

/** Requests sent by the phone's system instead of the web view: no cross-origin rules apply. */
export interface NativeHttp {
  request(request: NativeHttpRequest): Promise<NativeHttpAnswer>
}
