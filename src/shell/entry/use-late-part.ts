import { useCallback, useEffect, useState } from 'react'

/**
 * A part of the app that is loaded when it is needed. Where that fails, it is tried again when the
 * network returns; `retry` also gets a newer release, whose files have other names.
 */
export function useLatePart<Part>(isNeeded: boolean, load: () => Promise<Part>) {
  const [part, setPart] = useState<Part>()
  const [hasFailed, setHasFailed] = useState(false)

  const tryLoading = useCallback(
    () =>
      load().then(
        (loaded) => {
          setPart(() => loaded)
          setHasFailed(false)
          return true
        },
        (error) => {
          console.warn('[MobileShell] a part of the app could not be loaded:', error)
          setHasFailed(true)
          return false
        },
      ),
    [load],
  )

  const isMissing = isNeeded && part === undefined
  useEffect(() => {
    if (!isMissing) return
    void tryLoading()
    window.addEventListener('online', tryLoading)
    return () => window.removeEventListener('online', tryLoading)
  }, [isMissing, tryLoading])

  const retry = async () => {
    if (!(await tryLoading()) && navigator.onLine) location.reload()
  }
  return { part, hasFailed, retry }
}
