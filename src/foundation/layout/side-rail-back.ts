import { createContext, useContext, useEffect } from 'react'
import { useLatest } from '../async/use-latest'

export type MobileModuleId = 'chat' | 'vault' | 'miniprog' | 'settings'

interface SideRailBack {
  /** The side rail is shown, and with it its Back button. */
  enabled: boolean
  setBack: (module: MobileModuleId, handler: (() => void) | null) => void
}

/** The shell provides it around its panes. */
export const SideRailBackContext = createContext<SideRailBack>({
  enabled: false,
  setBack: () => {},
})

/** Gives the side rail's Back button something to do in this module. Returns whether there is a rail. */
export function useSideRailBack(module: MobileModuleId, handler: (() => void) | null): boolean {
  const { enabled, setBack } = useContext(SideRailBackContext)
  const latest = useLatest(handler)
  const registers = enabled && handler !== null

  useEffect(() => {
    if (!registers) return
    setBack(module, () => latest.current?.())
    return () => setBack(module, null)
  }, [registers, module, setBack, latest])

  return enabled
}
