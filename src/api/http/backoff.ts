/** Doubles with each attempt up to the limit, ±20 % so that many clients do not return at once. */
export function jitteredBackoffMs(
  attempt: number,
  baseMs: number,
  maxMs: number,
  random = Math.random,
): number {
  const delay = Math.min(maxMs, baseMs * 2 ** Math.max(0, attempt))
  return Math.round(Math.min(maxMs, delay * (0.8 + 0.4 * random())))
}
