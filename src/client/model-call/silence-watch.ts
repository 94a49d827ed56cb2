import { ModelCallError } from './model-call-error'

const LONGEST_SILENCE_MS = 120_000

/** Aborts a model call together with its turn, or when nothing has arrived for two minutes. */
export class SilenceWatch {
  private readonly request = new AbortController()
  private timer: ReturnType<typeof setTimeout> | undefined
  /** Set when the call was given up for its silence. */
  error: ModelCallError | undefined

  constructor(private readonly turnSignal?: AbortSignal) {
    if (turnSignal?.aborted) this.abort()
    turnSignal?.addEventListener('abort', this.abort)
    this.restart()
  }

  get signal(): AbortSignal {
    return this.request.signal
  }

  /** Something arrived: the time begins anew. Throws when the call was given up before. */
  readonly heard = (): void => {
    this.signal.throwIfAborted()
    this.restart()
  }

  private restart(): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => {
      this.error = new ModelCallError('Network error: the model sent nothing for two minutes.')
      this.request.abort(this.error)
    }, LONGEST_SILENCE_MS)
  }

  /** Also hangs up on an answer that was not read to its end. */
  end(): void {
    clearTimeout(this.timer)
    this.turnSignal?.removeEventListener('abort', this.abort)
    this.request.abort()
  }

  private readonly abort = (): void => this.request.abort(this.turnSignal?.reason)
}
