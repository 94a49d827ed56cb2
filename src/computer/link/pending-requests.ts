import type { HarnessFrame } from '@/api/harness-frames'
import {
  makeHarnessAbortError,
  makeHostTimeoutError,
  normalizeHarnessError,
  refusalOf,
} from './harness-errors'

/** How long a request waits for its answer, unless it says otherwise. */
const HARNESS_REQUEST_TIMEOUT_MS = 16_000

export interface RequestOptions {
  timeLimitMs?: number
  signal?: AbortSignal
  /** The answer can't come any more once the socket is gone. */
  isBoundToSocket?: boolean
}

interface Waiting {
  settle: (outcome: HarnessFrame | Error) => void
  isBoundToSocket: boolean
}

/** The requests that are on their way, each known by its id. */
export class PendingRequests {
  private readonly waiting = new Map<string, Waiting>()

  add(send: (id: string) => void, options: RequestOptions = {}): Promise<HarnessFrame> {
    const { timeLimitMs = HARNESS_REQUEST_TIMEOUT_MS, signal, isBoundToSocket = false } = options
    if (signal?.aborted) return Promise.reject(makeHarnessAbortError())
    const id = crypto.randomUUID()
    return new Promise((resolve, reject) => {
      const settle = (outcome: HarnessFrame | Error) => {
        if (!this.waiting.delete(id)) return
        clearTimeout(timer)
        signal?.removeEventListener('abort', abort)
        if (outcome instanceof Error) reject(normalizeHarnessError(outcome))
        else resolve(outcome)
      }
      const abort = () => settle(makeHarnessAbortError())
      const timer = setTimeout(() => settle(makeHostTimeoutError()), timeLimitMs)
      signal?.addEventListener('abort', abort)
      this.waiting.set(id, { settle, isBoundToSocket })
      try {
        send(id)
      } catch (error) {
        settle(error as Error)
      }
    })
  }

  /** Whether a request was waiting for this answer. */
  settle(id: string, frame: HarnessFrame): boolean {
    const request = this.waiting.get(id)
    request?.settle(frame.type === 'error' ? refusalOf(frame.payload) : frame)
    return request !== undefined
  }

  failBoundToSocket(): void {
    for (const request of [...this.waiting.values()]) {
      if (request.isBoundToSocket) request.settle(new Error('host_offline'))
    }
  }
}
