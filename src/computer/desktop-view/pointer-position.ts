interface Size {
  width: number
  height: number
}

const clamp = (value: number, max: number) => Math.max(0, Math.min(max, value))

/**
 * The pixel of the remote screen below a point of the page. The picture stands in the middle of its
 * frame, with black beside it where the shapes differ.
 */
export function canvasPosition(
  point: { clientX: number; clientY: number },
  frame: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>,
  picture: Size,
  canvas: Size,
): { x: number; y: number } {
  if (!frame.width || !frame.height) return { x: 0, y: 0 }
  const scale = Math.min(frame.width / picture.width, frame.height / picture.height)
  const along = (at: number, start: number, room: number, size: number, pixels: number) => {
    const shown = size * scale
    const share = (at - start - (room - shown) / 2) / shown
    return clamp(Math.round(share * pixels), pixels - 1)
  }
  const { clientX, clientY } = point
  return {
    x: along(clientX, frame.left, frame.width, picture.width, canvas.width),
    y: along(clientY, frame.top, frame.height, picture.height, canvas.height),
  }
}

const WHEEL_STEP_LIMIT = 20
/** By the unit in which the event counts: pixels, lines or pages. */
const STEPS_PER_UNIT = [1 / 100, 1 / 3, 1]

/** Sums up what a wheel or a trackpad tells, and gives whole steps. */
export class WheelSteps {
  private x = 0
  private y = 0

  add({ deltaX, deltaY, deltaMode }: Pick<WheelEvent, 'deltaX' | 'deltaY' | 'deltaMode'>) {
    const factor = STEPS_PER_UNIT[deltaMode] ?? 1
    this.x += deltaX * factor
    this.y += deltaY * factor
    const steps = { dx: wholeSteps(this.x), dy: wholeSteps(this.y) }
    this.x -= steps.dx
    this.y -= steps.dy
    return steps
  }
}

const wholeSteps = (sum: number) =>
  // No step is 0, never −0, which a message would not tell apart.
  Math.max(-WHEEL_STEP_LIMIT, Math.min(WHEEL_STEP_LIMIT, Math.trunc(sum))) + 0
