import { useEffect } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { IS_ANDROID } from '@/platform/platform-name'
import { installEdgeSwipeBack, type SwipeActions } from './edge-swipe'

/** Swiping means Back where the phone has no Back of its own. */
export function useEdgeSwipeBack(actions: SwipeActions): void {
  const latest = useLatest(actions)
  useEffect(() => {
    if (IS_ANDROID) return
    return installEdgeSwipeBack({
      isDrawerOpen: () => latest.current.isDrawerOpen(),
      closeDrawer: () => latest.current.closeDrawer(),
      goBack: (area) => latest.current.goBack(area),
    })
  }, [latest])
}
