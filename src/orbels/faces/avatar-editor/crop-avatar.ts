import { type Crop, croppedSquare } from './crop-geometry'

const AVATAR_OUTPUT_PX = 128
const AVATAR_JPEG_QUALITY = 0.92

/** The part of the picture that the stage shows, as a small JPEG file. */
export async function cropAvatarToJpeg(picture: HTMLImageElement, crop: Crop): Promise<Blob> {
  const canvas = document.createElement('canvas')
  canvas.width = AVATAR_OUTPUT_PX
  canvas.height = AVATAR_OUTPUT_PX
  const context = canvas.getContext('2d')
  if (!context) throw new Error('Canvas unavailable')
  const size = { width: picture.naturalWidth, height: picture.naturalHeight }
  const { left, top, side } = croppedSquare(size, crop)
  // Else what is transparent turns black: JPEG knows no transparency.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, AVATAR_OUTPUT_PX, AVATAR_OUTPUT_PX)
  context.imageSmoothingQuality = 'high'
  // Whole, and most of it beyond the edge: of an SVG without a size, browsers cut out the wrong part.
  const scale = AVATAR_OUTPUT_PX / side
  context.drawImage(picture, -left * scale, -top * scale, size.width * scale, size.height * scale)
  const jpeg = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, 'image/jpeg', AVATAR_JPEG_QUALITY),
  )
  if (!jpeg) throw new Error('Failed to encode avatar')
  return jpeg
}
