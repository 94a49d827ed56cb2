import type { Action } from '@/foundation/async/use-action'

/** What every view of the panel does its work with: one thing at a time, one place for errors. */
export interface PaperclipWork {
  orbel: { id: string; name: string }
  busy: boolean
  /** Resolves to whether it succeeded; if not, the panel says why. */
  run: Action<[act: () => Promise<unknown>]>['run']
  /** Shows the connection as it is now. An error of `run` stays. */
  reload: () => Promise<void>
}
