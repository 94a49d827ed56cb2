import { type RefObject, useRef } from 'react'
import { flushSync } from 'react-dom'
import type { MessageImage } from '@/foundation/records/chat-records'
import { type Store, useOwnStore } from '@/foundation/store'
import type { ComposerMode } from './ChatComposer'

export interface ComposerState {
  mode: ComposerMode
  draft: string
  images: MessageImage[]
  /** The chosen model, or "auto". */
  modelId: string
}

/**
 * What the user is writing, with its images and the model that is to answer. Every keystroke changes
 * the store, so only the composer itself may render with it.
 */
export interface Composer {
  store: Store<ComposerState>
  inputRef: RefObject<HTMLTextAreaElement | null>
  openEdit: () => void
  collapse: () => void
  /** Empties it for a message that is on its way, and closes all that had opened around it. */
  clear: () => void
  /** Gives back what could not be sent, before anything written since. */
  putBack: (text: string, images: MessageImage[]) => void
  /** What goes with a message: nothing where the model chooses itself. */
  modelForSend: (modelId?: string) => { modelId?: string; reasoningEffort?: string }
  /** Tells the user when the model can't see images. */
  checkVisionSupport: (modelId?: string) => boolean
  /** Whether the error was the server's refusal of so many images; the user is told. */
  handleTooManyImagesError: (error: unknown) => boolean
  showToast: (text: string) => void
}

export function useComposer(): Composer {
  const inputRef = useRef<HTMLTextAreaElement>(null)
  const store = useOwnStore<ComposerState>(() => ({
    mode: 'idle',
    draft: '',
    images: [],
    modelId: 'auto',
  }))

  function collapse(): void {
    // Before the field goes: a field that is taken away does not tell that the keyboard closes.
    inputRef.current?.blur()
    store.set({ mode: 'idle' })
  }

  return {
    store,
    inputRef,
    openEdit() {
      // Focused within the tap itself, or a phone leaves its keyboard closed.
      flushSync(() => store.set({ mode: 'edit' }))
      inputRef.current?.focus()
    },
    collapse,
    clear() {
      collapse()
      store.set({ draft: '', images: [] })
    },
    putBack(text, images) {
      store.set((state) => ({
        mode: 'edit',
        draft: state.draft ? `${text}\n${state.draft}` : text,
        images: [...images, ...state.images],
      }))
    },
    modelForSend: () => ({}),
    checkVisionSupport: () => true,
    handleTooManyImagesError: () => false,
    showToast: () => {},
  }
}
