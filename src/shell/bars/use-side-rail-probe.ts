import { useLayoutEffect, useState } from 'react'

/** From this width on, the phone keeps the right edge for itself. */
const MIN_INSET_PX = 44

/** Whether the navigation belongs to the right edge: upright, with a wide inset there. */
export function useSideRailProbe(): boolean {
  const [needed, setNeeded] = useState(false)

  useLayoutEffect(() => {
    const probe = document.createElement('div')
    probe.style.cssText =
      'position:fixed;top:0;left:0;height:1px;width:env(safe-area-inset-right,0px);visibility:hidden;pointer-events:none'
    document.body.append(probe)
    const measure = () =>
      setNeeded(probe.offsetWidth >= MIN_INSET_PX && window.innerHeight > window.innerWidth)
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
