/** Runs it when the user sees what has just changed, which on a busy phone may take a while. */
export function afterNextFrame(run: () => void): void {
  // The frame's own callbacks come before it is drawn.
  requestAnimationFrame(() => setTimeout(run))
}
