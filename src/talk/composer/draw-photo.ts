export interface PhotoSize {
  width: number
  height: number
}

export function drawPhoto(
  context: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D | null,
  photo: CanvasImageSource,
  { width, height }: PhotoSize,
): void {
  if (!context) throw new Error('There is no memory to draw with.')
  // A JPEG has no transparency, and shows black in its place.
  context.fillStyle = 'white'
  context.fillRect(0, 0, width, height)
  context.drawImage(photo, 0, 0, width, height)
}
