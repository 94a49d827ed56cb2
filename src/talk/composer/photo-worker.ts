import { drawPhoto } from './draw-photo'
import type { PhotoOrder } from './image-attachments'

// Away from the page, which would stand still while a large photo is decoded.
self.onmessage = async ({ data }: MessageEvent<PhotoOrder>) => {
  postMessage(await encode(data).catch(() => null))
}

async function encode({ file, size, quality }: PhotoOrder): Promise<Blob> {
  const photo = await createImageBitmap(file)
  // Some browsers forget here that the phone was held upright.
  const isUpright = photo.height > photo.width
  if (isUpright !== size.height > size.width) throw new Error('The photo lies on its side.')
  const canvas = new OffscreenCanvas(size.width, size.height)
  drawPhoto(canvas.getContext('2d'), photo, size)
  return canvas.convertToBlob({ type: 'image/jpeg', quality })
}
