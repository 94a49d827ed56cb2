import { useEffect, useRef } from 'react'
import { useLatest } from '@/foundation/async/use-latest'

/**
 * Runs the clean-up once the account is gone: done before, the screens would show their beginnings
 * meanwhile. What came before a sign-in, such as the tap on a reminder, waits for it.
 */
export function useSignOut(isSignedIn: boolean, cleanUp: () => void): void {
  const latestCleanUp = useLatest(cleanUp)
  const wasSignedIn = useRef(isSignedIn)
  useEffect(() => {
    if (wasSignedIn.current && !isSignedIn) latestCleanUp.current()
    wasSignedIn.current = isSignedIn
  }, [isSignedIn, latestCleanUp])
}
