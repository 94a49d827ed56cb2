/**
 * Ends with the work. False if the user has written something meanwhile: they have gone on, and what
 * opened now would take the next keys.
 */
export async function isStillAwaited(work: Promise<unknown>): Promise<boolean> {
  let hasGoneOn = false
  const goOn = () => {
    hasGoneOn = true
  }
  window.addEventListener('beforeinput', goOn)
  await work.finally(() => window.removeEventListener('beforeinput', goOn))
  return !hasGoneOn
}
