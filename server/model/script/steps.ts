import type { JsonObject } from '@/foundation/values/json-values'

/** One thing that a scripted answer does. */
export type Step =
  | { think: string }
  | { say: string }
  /** The answer ends here; the next one has the result. */
  | { call: string; with: JsonObject }
  | { fail: string; status: number; code?: string }
  /** The model ran into its length limit. */
  | { cutOff: true }
