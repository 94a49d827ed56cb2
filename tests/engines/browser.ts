/** A browser that Playwright can't drive, by the few things that a user's hands and eyes do. */
export interface Browser {
  /** Also ends when the page doesn't. */
  open(url: string): Promise<void>
  goBack(): Promise<void>
  /** Runs the body of a function in the page, or in the innermost frame; gives its result. */
  run(script: string, where: Place): Promise<unknown>
  act(actions: InputSource[], where: Place): Promise<void>
  /** A PNG in base64. */
  picture(): Promise<string>
  end(): Promise<void>
}

export interface Point {
  x: number
  y: number
}

export type Place = 'page' | 'innermost frame'

/** As the WebDriver standard has them. */
export interface InputSource {
  type: 'pointer' | 'key'
  id: string
  parameters?: { pointerType: 'mouse' }
  actions: object[]
}

/** For a machine at its limits; whatever takes longer has failed. */
export const PATIENCE_MS = 60_000

/** Calls until the answer is there. */
export async function eventually<Answer>(
  ask: () => Promise<Answer | null | undefined>,
  failure: () => string,
): Promise<Answer> {
  const end = Date.now() + PATIENCE_MS
  for (;;) {
    const answer = await ask()
    if (answer) return answer
    if (Date.now() > end) throw new Error(failure())
    await new Promise((resolve) => setTimeout(resolve, 50))
  }
}
