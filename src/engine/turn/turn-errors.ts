/** Whether someone stopped the work, as far as the error tells. */
export function isAbortError(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false
  const { name, message } = error as { name?: unknown; message?: unknown }
  return name === 'AbortError' || /cancelled|aborted/i.test(String(message || error))
}

export function outcomeFromError(error: unknown, isAborted: boolean): 'stopped' | 'error' {
  return isAborted || isAbortError(error) ? 'stopped' : 'error'
}
