/** Every other frame: nobody reads in finer steps, and each costs the phone a layout of the chat. */
const STEP_MS = 30

/** Lets the screen change in even steps, however fast its text comes. */
export class EvenSteps {
  #timer: ReturnType<typeof setTimeout> | undefined
  #lastAt = 0

  constructor(private readonly step: () => void) {}

  readonly soon = (): void => {
    this.#timer ??= setTimeout(this.now, this.#lastAt + STEP_MS - performance.now())
  }

  readonly now = (): void => {
    this.end()
    this.#lastAt = performance.now()
    this.step()
  }

  end(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }
}
