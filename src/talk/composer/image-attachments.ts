import type { MessageImage } from '@/foundation/records/chat-records'
import { drawPhoto, type PhotoSize } from './draw-photo'

const ATTACHMENT_IMAGE_MIME = 'image/jpeg'
const IMAGE_NAME = /\.(jpe?g|png|gif|webp|hei[cf])$/i

/** Phones leave the type of some photos empty. */
export const isImageFile = ({ type, name }: File): boolean =>
  type.startsWith('image/') || IMAGE_NAME.test(name)

interface JpegOptions {
  maxEdgePx?: number
  jpegQuality?: number
  fileName?: string
}

/** A picture in the size that models read; null when the browser can't decode it. */
export async function imageToJpeg(
  file: File,
  { maxEdgePx = 1568, jpegQuality = 0.85, fileName = file.name }: JpegOptions = {},
): Promise<MessageImage | null> {
  if (!isImageFile(file)) return null
  try {
    const { base64 } = await readAsBase64(await encodePhoto(file, maxEdgePx, jpegQuality))
    const name = fileName.replace(/\.[^.]*$/, '') || 'image'
    return { mimeType: ATTACHMENT_IMAGE_MIME, base64, fileName: `${name}.jpg` }
  } catch {
    return null
  }
}

/** A picked photo as it goes with a message; null when it is none or can't be read. */
export async function readImageAttachment(file: File): Promise<MessageImage | null> {
  if (!isImageFile(file)) return null
  const jpeg = await imageToJpeg(file)
  if (jpeg) return jpeg
  // The model may know the format all the same.
  const data = await readAsBase64(file).catch(() => null)
  if (!data) return null
  const mimeType = [file.type, data.mimeType].find((type) => type.startsWith('image/'))
  return {
    mimeType: mimeType ?? ATTACHMENT_IMAGE_MIME,
    base64: data.base64,
    fileName: file.name || 'photo.jpg',
  }
}

/** One after the other: a large photo needs much memory. */
export async function prepareImageAttachments(files: readonly File[]): Promise<MessageImage[]> {
  const prepared: MessageImage[] = []
  for (const file of files) {
    const image = await readImageAttachment(file)
    if (image) prepared.push(image)
  }
  return prepared
}

/** The list, and so many of the items as it has room for. */
export const appendUpTo = <Item>(list: readonly Item[], items: readonly Item[], max: number) => [
  ...list,
  ...items.slice(0, Math.max(0, max - list.length)),
]

function readAsBase64(file: Blob): Promise<{ mimeType: string; base64: string }> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => {
      const [head = '', base64 = ''] = String(reader.result).split(',')
      const mimeType = head.replace(/^data:|;.*$/g, '')
      if (base64) resolve({ mimeType, base64 })
      else reject(new Error('The file is empty.'))
    }
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
}

/** What the worker is asked for; it answers with a JPEG, or with null. */
export interface PhotoOrder {
  file: Blob
  size: PhotoSize
  quality: number
}

/** Any picture that the browser can show, as a JPEG whose longer side is at most `maxEdge` pixels. */
async function encodePhoto(file: Blob, maxEdge: number, quality: number): Promise<Blob> {
  const photo = await decodeImage(file)
  const { naturalWidth, naturalHeight, width, height } = photo
  const size = fitWithin(naturalWidth || width, naturalHeight || height, maxEdge)
  const order = { file, size, quality }
  return (await encodeInWorker(order)) ?? encodeHere(photo, order)
}

function fitWithin(width: number, height: number, maxEdge: number): PhotoSize {
  const scale = Math.min(1, maxEdge / Math.max(width, height))
  const scaled = (edge: number) => Math.max(1, Math.round(edge * scale))
  return { width: scaled(width), height: scaled(height) }
}

async function decodeImage(file: Blob): Promise<HTMLImageElement> {
  const url = URL.createObjectURL(file)
  const image = new Image()
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve
      image.onerror = () => reject(new Error('Could not decode image.'))
      image.src = url
    })
    return image
  } finally {
    URL.revokeObjectURL(url)
  }
}

async function encodeInWorker(order: PhotoOrder): Promise<Blob | null> {
  const worker = new Worker(new URL('./photo-worker.ts', import.meta.url), { type: 'module' })
  try {
    return await new Promise((resolve) => {
      worker.onmessage = ({ data }) => resolve(data)
      worker.onerror = () => resolve(null)
      worker.postMessage(order)
    })
  } finally {
    worker.terminate()
  }
}

function encodeHere(photo: HTMLImageElement, { size, quality }: PhotoOrder): Promise<Blob> {
  const canvas = Object.assign(document.createElement('canvas'), size)
  drawPhoto(canvas.getContext('2d'), photo, size)
  return new Promise((resolve, reject) => {
    const onEncoded = (jpeg: Blob | null) =>
      jpeg ? resolve(jpeg) : reject(new Error('Failed to encode JPEG.'))
    canvas.toBlob(onEncoded, 'image/jpeg', quality)
  })
}
