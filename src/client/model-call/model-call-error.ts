import type { ModelErrorContext } from '@/api/model-errors/facts'

/** A model call that failed, with all that is known of the reason. */
export class ModelCallError extends Error {
  override readonly name = 'ModelCallError'

  constructor(
    message: string,
    readonly context: ModelErrorContext = {},
  ) {
    super(message)
  }
}
