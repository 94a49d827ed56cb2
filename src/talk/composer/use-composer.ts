import { type RefObject, useCallback, useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import type { MobileClient } from '@/client/mobile-client'
import type { MessageImage } from '@/foundation/records/chat-records'
import { useOwnStore } from '@/foundation/state/store'
import { type ComposerStore, EMPTY_COMPOSER } from './composer-state'
import { type AttachedImages, useAttachedImages } from './use-attached-images'
import { type ModelChat, type ModelChoiceHandlers, useModelChoice } from './use-model-choice'

const TOAST_MS = 2600

/** The composer of the chat screen: its state, and what can be done with it. */
export interface Composer extends ModelChoiceHandlers, AttachedImages {
  store: ComposerStore
  inputRef: RefObject<HTMLTextAreaElement | null>
  /** Shows the text field, and the phone's keyboard with it. */
  openEdit: () => void
  collapse: () => void
  /** Empties it for a message that is on its way, and closes all that had opened around it. */
  clear: () => void
  /** Gives back what could not be sent, before anything written since. */
  putBack: (text: string, images: MessageImage[]) => void
  showToast: (text: string) => void
}

export function useComposer(client: MobileClient, chat: ModelChat): Composer {
  const inputRef = useRef<HTMLTextAreaElement>(null)
  const store = useOwnStore(() => EMPTY_COMPOSER)
  const showToast = useToast(store)

  function collapse(): void {
    // Before the field goes: one that is taken away does not tell that the keyboard closes.
    inputRef.current?.blur()
    store.set({ mode: 'idle', opened: null })
  }

  return {
    ...useModelChoice(client, store, chat),
    ...useAttachedImages(client, store, showToast),
    store,
    inputRef,
    openEdit() {
      const wasOpen = inputRef.current !== null
      // Within the tap itself, or a phone leaves its keyboard closed.
      flushSync(() => store.set({ mode: 'edit' }))
      const input = inputRef.current
      // The app makes room for the keyboard itself; the phone need not push the page.
      input?.focus({ preventScroll: true })
      if (!wasOpen) input?.setSelectionRange(input.value.length, input.value.length)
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
    showToast,
  }
}

function useToast(store: ComposerStore): (text: string) => void {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  return useCallback(
    (toast) => {
      clearTimeout(timer.current)
      store.set({ toast })
      timer.current = setTimeout(() => store.set({ toast: null }), TOAST_MS)
    },
    [store],
  )
}
