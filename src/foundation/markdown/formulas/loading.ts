type MathSteps = typeof import('./steps')

/** The typesetter of formulas is large, so it is loaded with the first formula. */
let steps: MathSteps | null = null

export const loadedMath = () => steps

/** Resolves also when it can't be loaded: then formulas are shown as written. */
export async function loadMath(): Promise<void> {
  try {
    steps ??= await import('./steps')
  } catch (error) {
    console.warn('[Chat] formulas cannot be typeset:', error)
  }
}
