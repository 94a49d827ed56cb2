import type { MessageImage } from '@/foundation/records/chat-records'
import type { Store } from '@/foundation/state/store'
import type { ComposerMode } from './composer-props'

/** What the user is writing. It changes with every key: only the composer may render with it. */
interface ComposerState {
  mode: ComposerMode
  draft: string
  images: MessageImage[]
  /** Photos that are still being made smaller. */
  preparing: number
  /** What lies open beside the text. */
  opened: 'models' | 'attachments' | null
  /** The one that answers, or "auto". */
  modelId: string
  /** How hard the model is to think, where the user may say. */
  effort?: string
  toast: string | null
}

export type ComposerStore = Store<ComposerState>

export const EMPTY_COMPOSER: ComposerState = {
  mode: 'idle',
  draft: '',
  images: [],
  preparing: 0,
  opened: null,
  modelId: 'auto',
  toast: null,
}

/** The draft with one more line. */
export function appendLine(draft: string, line: string): string {
  if (!line) return draft
  return draft.trim() ? `${draft.trimEnd()}\n${line}` : line
}
