import type { DesktopInputMessage } from './desktop-input-socket'
import { WheelSteps } from './pointer-position'

const POINTER_MOVE_THROTTLE_MS = 33
const BUTTONS = ['left', 'middle', 'right'] as const

interface Place {
  x: number
  y: number
}

/** Tells the remote screen what a finger, a pen or a mouse does on its picture. */
export class PointerInput {
  private readonly wheelSteps = new WheelSteps()
  private place: Place = { x: 0, y: 0 }
  private moving: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly send: (message: DesktopInputMessage) => void) {}

  press(t: 'down' | 'up', button: number, place: Place): void {
    // A move that still waits must not lead back to where the pointer was before.
    this.place = place
    this.send({ t, b: BUTTONS[button] ?? 'left', ...place })
  }

  /** Goes out with the newest place, and not with each of a mouse's hundred steps a second. */
  move(place: Place): void {
    this.place = place
    this.moving ??= setTimeout(() => {
      this.moving = undefined
      this.send({ t: 'move', ...this.place })
    }, POINTER_MOVE_THROTTLE_MS)
  }

  wheel(event: Pick<WheelEvent, 'deltaX' | 'deltaY' | 'deltaMode'>, place: Place): void {
    const steps = this.wheelSteps.add(event)
    if (steps.dx !== 0 || steps.dy !== 0) this.send({ t: 'wheel', ...steps, ...place })
  }

  stop(): void {
    clearTimeout(this.moving)
    this.moving = undefined
  }
}
