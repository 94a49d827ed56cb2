import { type UIEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { SettingsScreenId } from './settings-screens'

/** Whoever comes back to the first screen goes on where they left it, by touch and by keys. */
export function useReturnToRoot(screen: SettingsScreenId) {
  const page = useRef<HTMLElement>(null)
  const rootScroll = useRef(0)
  const [cameFrom, setCameFrom] = useState<SettingsScreenId | null>(null)

  useEffect(() => {
    if (screen !== 'root') setCameFrom(screen)
  }, [screen])

  useLayoutEffect(() => {
    if (screen === 'root' && page.current) page.current.scrollTop = rootScroll.current
    // What led here is gone, and the focus with it: keys and screen readers go on from the new screen.
    if (document.activeElement === document.body) page.current?.focus({ preventScroll: true })
  }, [screen])

  const rememberScroll = ({ currentTarget }: UIEvent) => {
    if (screen === 'root') rootScroll.current = currentTarget.scrollTop
  }
  return { page, cameFrom, rememberScroll }
}
