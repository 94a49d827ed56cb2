const REMEMBERED_TEXTS = 400

const heights = new Map<string, number>()

/** A narrower window makes a text taller. */
const keyOf = (text: string) => `${window.innerWidth} ${text}`

/**
 * How tall a text was when it was last on screen: a chat opened again is as long as it was, and
 * scrolls to where it stood, before its texts are drawn anew.
 */
export const knownHeight = (text: string): number | undefined => heights.get(keyOf(text))

export function rememberHeight(text: string, height: number): void {
  const key = keyOf(text)
  heights.delete(key)
  heights.set(key, height)
  if (heights.size > REMEMBERED_TEXTS) heights.delete(heights.keys().next().value ?? '')
}
