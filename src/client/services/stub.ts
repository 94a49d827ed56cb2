import type { Unsubscribe } from '@/foundation/state/listeners'

/** Stands for a member that only a desktop has a use for, whatever it is called with. */
type Stub<Result> = (...input: unknown[]) => Promise<Result>

export const nothing: Stub<void> = async () => undefined

export const gives =
  <Result>(answer: () => Result | Promise<Result>): Stub<Result> =>
  async () =>
    answer()

export const fails =
  (message: string): Stub<never> =>
  async () => {
    throw new Error(message)
  }

/** For news that never come. */
export const neverTells =
  (..._input: unknown[]): Unsubscribe =>
  () =>
    undefined
