interface Question {
  id: number
  url: string
  options: Pick<RequestInit, 'method' | 'headers' | 'body'>
}

type Answer = { id: number } & (
  | { status: number; statusText: string; headers: [string, string][]; body: ArrayBuffer }
  | { error: string }
)

/** Runs in a thread of its own, which gets its text: nothing outside of it is there. */
function serve(): void {
  const running = new Map<number, AbortController>()
  const thread = globalThis as unknown as {
    onmessage: (event: MessageEvent<Question | number>) => void
    postMessage(answer: Answer, moved?: Transferable[]): void
  }
  thread.onmessage = async ({ data }) => {
    if (typeof data === 'number') {
      running.get(data)?.abort()
      return
    }
    const { id, url, options } = data
    const abort = new AbortController()
    running.set(id, abort)
    try {
      const response = await fetch(url, { ...options, signal: abort.signal })
      const { status, statusText } = response
      const body = await response.arrayBuffer()
      thread.postMessage({ id, status, statusText, headers: [...response.headers], body }, [body])
    } catch (error) {
      thread.postMessage({ id, error: String(error) })
    } finally {
      running.delete(id)
    }
  }
}

interface Waiting {
  resolve(response: Response): void
  reject(error: unknown): void
}

/**
 * A `fetch` for many short requests, whose answers come whole. The browser's own costs the page some
 * milliseconds each time: a thousand notes would hold up whoever scrolls meanwhile.
 */
export function createSideFetch(): typeof fetch {
  if (!('Worker' in globalThis)) return (input, options) => fetch(input, options)
  const waiting = new Map<number, Waiting>()
  let thread: Worker | undefined
  let count = 0

  function startThread(): Worker {
    const source = URL.createObjectURL(new Blob([`(${serve})()`], { type: 'text/javascript' }))
    const started = new Worker(source)
    started.onmessage = ({ data }: MessageEvent<Answer>) => {
      const question = waiting.get(data.id)
      waiting.delete(data.id)
      if ('error' in data) question?.reject(new TypeError(data.error))
      else question?.resolve(toResponse(data))
    }
    return started
  }

  return (input, { signal, method, headers, body } = {}) =>
    new Promise((resolve, reject) => {
      signal?.throwIfAborted()
      thread ??= startThread()
      count += 1
      const id = count
      waiting.set(id, { resolve, reject })
      const giveUp = () => {
        if (waiting.delete(id)) thread?.postMessage(id)
        reject(signal?.reason)
      }
      signal?.addEventListener('abort', giveUp)
      const url = new URL(String(input), location.href).href
      thread.postMessage({ id, url, options: { method, headers, body } } satisfies Question)
    })
}

/** As much of a response as is read of short ones; a real one would read its body once more. */
function toResponse({ status, statusText, headers, body }: Exclude<Answer, { error: string }>) {
  const response = {
    ok: status >= 200 && status < 300,
    status,
    statusText,
    get headers() {
      return new Headers(headers)
    },
    body: null,
    arrayBuffer: async () => body,
    text: async () => new TextDecoder().decode(body),
  }
  return response as unknown as Response
}
