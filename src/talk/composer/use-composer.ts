import { type RefObject, useCallback, useEffect, useRef } from 'react'
import { flushSync } from 'react-dom'
import { parseTooManyImagesError, splitImagesByLimit } from '@/api/chat/image-limit'
import type { MobileClient } from '@/client/mobile-client'
import { alertUser } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useOwnStore } from '@/foundation/state/store'
import { type ComposerStore, EMPTY_COMPOSER } from './composer-state'
import { appendUpTo, isImageFile, prepareImageAttachments } from './image-attachments'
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

interface AttachedImages {
  /** Takes what the user picked, as far as it is images and there is room. */
  attachImages: (files: readonly File[]) => Promise<void>
  removeImage: (index: number) => void
  /** Tells the user when there is none. */
  hasImageRoom: () => boolean
  /** Whether the error was the server's refusal of so many images; the user is told. */
  handleTooManyImagesError: (error: unknown) => boolean
}

function useAttachedImages(
  client: MobileClient,
  store: ComposerStore,
  showToast: (text: string) => void,
): AttachedImages {
  const { t } = useI18n()
  const max = () => client.getChatMaxImages()
  const taken = () => store.get().images.length + store.get().preparing
  const tellFull = () => showToast(t('chat.attach_images_full', { max: max() }))

  return {
    async attachImages(files) {
      if (files.length === 0) return
      const images = files.filter(isImageFile)
      if (images.length === 0) return alertUser(t('chat.attach.file_images_only'))
      store.set({ opened: null })
      const { accepted, dropped } = splitImagesByLimit(images, taken(), max())
      if (accepted.length === 0) return tellFull()
      if (dropped > 0) showToast(t('chat.attach_images_over_limit', { max: max(), dropped }))

      const count = accepted.length
      store.set(({ mode, preparing }) => ({
        mode: mode === 'idle' ? 'edit' : mode,
        preparing: preparing + count,
      }))
      const prepared = await prepareImageAttachments(accepted)
      store.set(({ images, preparing }) => ({
        images: appendUpTo(images, prepared, max()),
        preparing: preparing - count,
      }))
      if (prepared.length === 0) await alertUser(t('chat.attach.file_images_only'))
    },

    removeImage: (index) =>
      store.set(({ images }) => ({ images: images.filter((_, other) => other !== index) })),

    hasImageRoom() {
      const hasRoom = taken() < max()
      if (!hasRoom) tellFull()
      return hasRoom
    },

    handleTooManyImagesError(error) {
      const refusal = parseTooManyImagesError(error)
      if (!refusal) return false
      if (refusal.maxImages) client.setChatMaxImages(refusal.maxImages)
      showToast(t('chat.images_too_many', { max: max() }))
      return true
    },
  }
}
