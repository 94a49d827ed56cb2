import type { HarnessFrame } from '@/api/harness-frames'
import { isRecord, oneOf } from '@/foundation/values/json-values'
import {
  makeHarnessAbortError,
  makeTimeoutError,
  normalizeHarnessError,
  refusalOf,
} from './harness-errors'

/** How long a request waits for its answer, unless it says otherwise. */
const HARNESS_REQUEST_TIMEOUT_MS = 16_000

export interface RequestOptions {
  timeLimitMs?: number
  signal?: AbortSignal
  /** The relay itself needs it, and forgets it with the socket: each new one has to bring it anew. */
  isForRelay?: boolean
  /** The computer that may get it twice, for then it does nothing more. */
  repeatFor?: string | null
  /** Of the message that it brings. */
  intentId?: string
}

interface Waiting extends Pick<RequestOptions, 'isForRelay' | 'repeatFor' | 'intentId'> {
  settle: (outcome: HarnessFrame | Error) => void
  send: () => void
  /** There was no socket for it, or that is gone, perhaps before it had arrived. */
  isLost: boolean
}

/** The requests that are on their way, each known by its id. */
export class PendingRequests {
  private readonly waiting = new Map<string, Waiting>()

  get isWaiting(): boolean {
    return this.waiting.size > 0
  }

  add(send: (id: string) => void, options: RequestOptions = {}): Promise<HarnessFrame> {
    const { timeLimitMs = HARNESS_REQUEST_TIMEOUT_MS, signal, ...facts } = options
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
      let timer: ReturnType<typeof setTimeout> | undefined
      const sendInTime = () => {
        clearTimeout(timer)
        timer = setTimeout(() => settle(makeTimeoutError()), timeLimitMs)
        try {
          send(id)
        } catch (error) {
          const request = this.waiting.get(id)
          if (request?.isForRelay) request.isLost = true
          else settle(error as Error)
        }
      }
      signal?.addEventListener('abort', abort)
      this.waiting.set(id, { settle, send: sendInTime, isLost: false, ...facts })
      sendInTime()
    })
  }

  /** Whether a request was waiting for this answer. */
  settle(frame: HarnessFrame): boolean {
    const request = this.waiting.get(frame.id ?? '') ?? this.takenBy(frame.payload)
    request?.settle(frame.type === 'error' ? refusalOf(frame.payload) : frame)
    return request !== undefined
  }

  /** A message that was taken is taken, though the answer comes too late for its try, or has no id. */
  private takenBy(answer: unknown): Waiting | undefined {
    if (!isRecord(answer) || !oneOf(answer.status, ['accepted', 'inserted'])) return undefined
    return [...this.waiting.values()].find(
      ({ intentId }) => intentId && intentId === answer.intentId,
    )
  }

  /** Nobody wants the message to go out any more, nor to go out again. */
  giveUp(intentId: string): void {
    for (const request of [...this.waiting.values()]) {
      if (request.intentId === intentId) request.settle(makeTimeoutError())
    }
  }

  /** `isFinal`: no other one will follow by itself. */
  loseSocket(isFinal: boolean): void {
    for (const request of [...this.waiting.values()]) {
      request.isLost = true
      if (isFinal && request.isForRelay) request.settle(new Error('host_offline'))
    }
  }

  /** What may not have arrived goes out once more: at this computer, or at the relay itself. */
  repeatLost(computerId?: string): void {
    for (const request of [...this.waiting.values()]) {
      const isMeant = computerId ? request.repeatFor === computerId : request.isForRelay
      if (!request.isLost || !isMeant) continue
      request.isLost = false
      request.send()
    }
  }
}
