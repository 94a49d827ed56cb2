import { useLayoutEffect, useMemo, useState } from 'react'
import type { MobileModuleId } from '@/foundation/layout/side-rail-back'

/** Whether there is a side rail, and what its Back button does in each module. */
export function useSideRail() {
  const hasSideRail = useSideRailProbe()
  const [moduleBack, setModuleBack] = useState<Partial<Record<MobileModuleId, () => void>>>({})
  const sideRailBack = useMemo(
    () => ({
      enabled: hasSideRail,
      setBack: (module: MobileModuleId, handler: (() => void) | null) =>
        setModuleBack((before) => ({ ...before, [module]: handler ?? undefined })),
    }),
    [hasSideRail],
  )
  return { hasSideRail, moduleBack, sideRailBack }
}

/** From this width on, the phone keeps the right edge for itself. */
const SIDE_RAIL_MIN_INSET_PX = 44

/** Whether the navigation belongs to the right edge: upright, with a wide inset there. */
function useSideRailProbe(): boolean {
  const [needed, setNeeded] = useState(false)

  useLayoutEffect(() => {
    const probe = document.createElement('div')
    probe.style.cssText =
      'position:fixed;top:0;left:0;height:1px;width:env(safe-area-inset-right,0px);visibility:hidden;pointer-events:none'
    document.body.append(probe)
    const measure = () =>
      setNeeded(
        probe.offsetWidth >= SIDE_RAIL_MIN_INSET_PX && window.innerHeight > window.innerWidth,
      )
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(probe)
    window.addEventListener('resize', measure)
    return () => {
      observer.disconnect()
      window.removeEventListener('resize', measure)
      probe.remove()
    }
  }, [])

  return needed
}
