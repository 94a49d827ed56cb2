/** The square in which the picture is moved; all of it becomes the avatar. */
export const AVATAR_CROP_STAGE_PX = 240

const AVATAR_ZOOM_MAX = 6

export interface PictureSize {
  width: number
  height: number
}

/** How the picture lies under the stage: enlarged, and moved by so many pixels of the stage. */
export interface Crop {
  zoom: number
  x: number
  y: number
}

export const WHOLE_PICTURE: Crop = { zoom: 1, x: 0, y: 0 }

const between = (low: number, value: number, high: number) => Math.min(high, Math.max(low, value))

/** Stage pixels for each pixel of the picture, which always covers the stage. */
export const cropScale = ({ width, height }: PictureSize, { zoom }: Pick<Crop, 'zoom'>): number =>
  Math.max(AVATAR_CROP_STAGE_PX / width, AVATAR_CROP_STAGE_PX / height) * zoom

/** The nearest crop that leaves no gap in the stage. */
export function fittingCrop(picture: PictureSize, wanted: Crop): Crop {
  const zoom = between(1, wanted.zoom, AVATAR_ZOOM_MAX)
  const scale = cropScale(picture, { zoom })
  const room = (length: number) => Math.max(0, (length * scale - AVATAR_CROP_STAGE_PX) / 2)
  const [roomX, roomY] = [room(picture.width), room(picture.height)]
  return { zoom, x: between(-roomX, wanted.x, roomX), y: between(-roomY, wanted.y, roomY) }
}

/** What stands in the middle stays there while the picture grows around it. */
export function zoomedCrop(picture: PictureSize, crop: Crop, zoom: number): Crop {
  const growth = between(1, zoom, AVATAR_ZOOM_MAX) / crop.zoom
  return fittingCrop(picture, { zoom, x: crop.x * growth, y: crop.y * growth })
}

/** The part of the picture that the stage shows, in the picture's own pixels. */
export function croppedSquare(picture: PictureSize, crop: Crop) {
  const scale = cropScale(picture, crop)
  const side = AVATAR_CROP_STAGE_PX / scale
  return {
    left: picture.width / 2 - crop.x / scale - side / 2,
    top: picture.height / 2 - crop.y / scale - side / 2,
    side,
  }
}
