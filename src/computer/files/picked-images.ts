import { splitImagesByLimit } from '@/api/chat/image-limit'
import type { CloudAuth } from '@/api/http/client-headers'
import { errorText } from '@/foundation/async/error-text'
import type { Translate } from '@/foundation/i18n/translate'
import { fromBase64 } from '@/platform/files/base64'
import { readImageAttachment } from '@/talk/composer/image-attachments'
import { COMPUTER_TEXTS } from '../computer-texts'
import type { ComputerCore } from '../screen/computer-core'
import { type PickedImage, releaseImages } from '../sending/outbox'
import { uploadHarnessImage } from './image-upload'
import { rememberSentImage } from './sent-images'

export interface PickedImages {
  add: (files: readonly File[]) => void
  remove: (localId: string) => void
  /** Nobody would hear of their ends any more. */
  endUploads: () => void
}

/** The images that go with the next message: each is uploaded as soon as it is picked. */
export function createPickedImages(
  { client, composer, store }: Pick<ComputerCore, 'client' | 'composer' | 'store'>,
  { getAuth, t }: { getAuth: () => CloudAuth; t: () => Translate },
): PickedImages {
  const uploads = new Map<string, AbortController>()
  const find = (localId: string) => composer.get().images.find((image) => image.localId === localId)
  const change = (localId: string, changes: Partial<PickedImage>) =>
    composer.set(({ images }) => ({
      images: images.map((image) => (image.localId === localId ? { ...image, ...changes } : image)),
    }))
  const fail = (localId: string, error: string, told = error) => {
    change(localId, { status: 'error', error })
    store.set({ errorText: told })
  }

  async function prepare(localId: string, file: File): Promise<void> {
    const upload = new AbortController()
    uploads.set(localId, upload)
    const { signal } = upload
    try {
      const read = await readImageAttachment(file)
      if (signal.aborted) return
      if (!read) return fail(localId, COMPUTER_TEXTS.imageUnreadable, COMPUTER_TEXTS.imageFormats)
      const { mimeType, base64, fileName = file.name } = read
      change(localId, { mimeType, base64, fileName, status: 'uploading', progress: 0 })
      const uploaded = await uploadHarnessImage({
        ...getAuth(),
        bytes: new Blob([fromBase64(base64)], { type: mimeType }),
        mimeType,
        fileName,
        signal,
        onProgress: (sent, total) =>
          change(localId, { progress: total ? Math.min(99, Math.round((sent / total) * 100)) : 0 }),
      })
      if (signal.aborted) return
      rememberSentImage(uploaded.ref, mimeType, base64)
      change(localId, { status: 'ready', progress: 100, uploaded })
    } catch (error) {
      if (!signal.aborted) fail(localId, errorText(error) || COMPUTER_TEXTS.uploadFailed)
    } finally {
      uploads.delete(localId)
    }
  }

  return {
    add(files) {
      if (files.length === 0) return
      const max = client.getChatMaxImages()
      const { accepted, dropped } = splitImagesByLimit(
        [...files],
        composer.get().images.length,
        max,
      )
      if (accepted.length === 0) {
        store.set({ errorText: t()('chat.attach_images_full', { max }) })
        return
      }
      if (dropped > 0) {
        store.set({ errorText: t()('chat.attach_images_over_limit', { max, dropped }) })
      }
      const picked = accepted.map((file): [PickedImage, File] => [
        {
          localId: crypto.randomUUID(),
          mimeType: file.type || 'image/jpeg',
          base64: '',
          fileName: file.name || 'image',
          previewUrl: URL.createObjectURL(file),
          status: 'reading',
          progress: 0,
        },
        file,
      ])
      composer.set(({ images, mode }) => ({
        images: [...images, ...picked.map(([image]) => image)],
        mode: mode === 'idle' ? 'edit' : mode,
      }))
      for (const [{ localId }, file] of picked) void prepare(localId, file)
    },

    remove(localId) {
      uploads.get(localId)?.abort()
      const image = find(localId)
      composer.set(({ images }) => ({ images: images.filter((other) => other !== image) }))
      if (image) releaseImages([image])
      // It may have been about this image, or about too many.
      store.set({ errorText: null })
    },

    endUploads() {
      for (const upload of uploads.values()) upload.abort()
      const unfinished = { status: 'error', error: COMPUTER_TEXTS.uploadFailed } as const
      composer.set(({ images }) => ({
        images: images.map((image) => (image.uploaded ? image : { ...image, ...unfinished })),
      }))
    },
  }
}
