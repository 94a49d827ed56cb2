import { parseTooManyImagesError, splitImagesByLimit } from '@/api/chat/chat-image-limit'
import type { MobileClient } from '@/client/mobile-client'
import { tell } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { ComposerStore } from './composer-state'
import { appendUpTo, isImageFile, prepareImageAttachments } from './image-attachments'

export interface AttachedImages {
  /** Takes what the user picked, as far as it is images and there is room. */
  attachImages: (files: readonly File[]) => Promise<void>
  removeImage: (index: number) => void
  /** Tells the user when there is none. */
  hasImageRoom: () => boolean
  /** Whether the error was the server's refusal of so many images; the user is told. */
  handleTooManyImagesError: (error: unknown) => boolean
}

export function useAttachedImages(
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
      if (images.length === 0) return tell(t('chat.attach.file_images_only'))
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
      if (prepared.length === 0) await tell(t('chat.attach.file_images_only'))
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
