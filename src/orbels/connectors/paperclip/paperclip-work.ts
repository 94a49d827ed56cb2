import type { PaperclipConnector, PaperclipSettings } from '@/api/connectors/paperclip-connector'
import type { Action } from '@/foundation/async/use-action'

/** What every view of the panel does its work with: one thing at a time, one place for errors. */
export interface PaperclipWork {
  orbel: { id: string; name: string }
  busy: boolean
  /** Resolves to whether it succeeded; if not, the panel says why and looks how things are now. */
  run: Action<[act: () => Promise<unknown>]>['run']
  /** Loads the connection as it is now. An error of `run` stays. */
  reload: () => Promise<void>
  /** Shows at once what a change has made of it, then loads all that follows from the change. */
  show: (connector: PaperclipConnector | null) => Promise<void>
}

/** For each part of a connection at work. */
export interface PaperclipPartProps {
  work: PaperclipWork
  connector: PaperclipConnector
  /** Saves settings; resolves to whether that succeeded. */
  save: (patch: Partial<PaperclipSettings>) => Promise<boolean>
}
