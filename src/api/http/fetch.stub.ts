import { vi } from 'vitest'

interface SentRequest {
  method: string
  /** Path and query. */
  path: string
  headers: Headers
  /** Parsed JSON, or a form. */
  body: unknown
}

/** An object is sent as JSON, a text as it is, an error breaks the connection. */
type Answer = [status: number, body?: object | string | null] | Error

/** For tests: puts these answers, one for each request, in the server's place. */
export function answerFetch(...answers: Answer[]): SentRequest[] {
  const sent: SentRequest[] = []
  vi.stubGlobal('fetch', async (url: string, request: RequestInit = {}) => {
    const { pathname, search } = new URL(url)
    const { method = 'GET', headers, body } = request
    sent.push({
      method,
      path: pathname + search,
      headers: new Headers(headers),
      body: typeof body === 'string' ? JSON.parse(body) : body,
    })
    const answer = answers.shift() ?? new Error(`Nobody expected ${method} ${url}`)
    if (answer instanceof Error) throw answer
    const [status, content] = answer
    const isJson = typeof content === 'object' && content !== null
    return new Response(isJson ? JSON.stringify(content) : content, { status })
  })
  return sent
}

/** For tests: puts a server in its place that takes each request and stays silent. */
export function answerNothing(): void {
  vi.stubGlobal(
    'fetch',
    (_: string, { signal }: RequestInit) =>
      new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason))),
  )
}

export const TEST_AUTH = {
  webUrl: 'https://orbel.example/',
  accessToken: 'token-1',
  deviceId: 'device-1',
}
