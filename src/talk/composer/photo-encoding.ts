import { drawPhoto, type PhotoSize } from './draw-photo'

/** What the worker is asked for; it answers with a JPEG, or with null. */
export interface PhotoOrder {
  file: Blob
  size: PhotoSize
  quality: number
}

/** Any picture that the browser can show, as a JPEG whose longer side is at most `maxEdge` pixels. */
export async function encodePhoto(file: Blob, maxEdge: number, quality: number): Promise<Blob> {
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
