interface RequestTimeout {
  signal: AbortSignal
  timedOut(): boolean
  /** Ends the limit: a long body may take its time. */
  headersArrived(): void
  dispose(): void
}

/** An abort signal that fires with the caller's, or when no answer begins within the limit. */
export function createRequestTimeout(
  callerSignal: AbortSignal | undefined,
  limitMs: number,
): RequestTimeout {
  const controller = new AbortController()
  const abortWithCaller = () => controller.abort(callerSignal?.reason)
  if (callerSignal?.aborted) abortWithCaller()
  else callerSignal?.addEventListener('abort', abortWithCaller, { once: true })

  let timedOut = false
  const timer = setTimeout(() => {
    timedOut = true
    controller.abort(new DOMException('Request timed out', 'TimeoutError'))
  }, limitMs)

  return {
    signal: controller.signal,
    timedOut: () => timedOut,
    headersArrived: () => clearTimeout(timer),
    dispose() {
      clearTimeout(timer)
      callerSignal?.removeEventListener('abort', abortWithCaller)
    },
  }
}
