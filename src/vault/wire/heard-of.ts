import { untilAborted } from '@/foundation/async/until-aborted'
import type { Clock } from '../clock'

/** Longer than a slow line needs for the next sign of life. */
const SILENCE_LIMIT_MS = 60_000
/** For what a phone's system does without telling how far it has come. It gives up a silent line by itself. */
export const PHONE_LIMIT_MS = 10 * 60_000

/** Nothing was heard of a request, or of a transfer, for too long. */
export class SilentServerError extends Error {
  override readonly name = 'SilentServerError'

  constructor() {
    super(`Timed out: the server was silent for ${SILENCE_LIMIT_MS / 1000} seconds`)
  }
}

export interface Watch {
  signal: AbortSignal
  /** The next sign of life may take the usual time, or this long. */
  onProgress(limitMs?: number): void
}

/**
 * Gives work up that may otherwise never end, and with it the whole sync: when `signal` fires, or
 * when `onProgress` is not called for too long.
 */
export async function whileHeardOf<Result>(
  { host, signal }: { host: Clock; signal: AbortSignal },
  work: (watch: Watch) => Promise<Result>,
): Promise<Result> {
  signal.throwIfAborted()
  const end = new AbortController()
  const leave = () => end.abort(signal.reason)
  let stopWaiting = () => {}
  const onProgress = (limitMs = SILENCE_LIMIT_MS) => {
    stopWaiting()
    stopWaiting = host.schedule(() => end.abort(new SilentServerError()), limitMs)
  }
  signal.addEventListener('abort', leave)
  onProgress()
  try {
    return await untilAborted(work({ signal: end.signal, onProgress }), end.signal)
  } finally {
    stopWaiting()
    signal.removeEventListener('abort', leave)
  }
}
