import { useMemo, useState } from 'react'
import type { MobileModuleId } from '@/foundation/layout/side-rail-back'
import { useSideRailProbe } from './use-side-rail-probe'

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
