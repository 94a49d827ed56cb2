import { useState } from 'react'
import { readLocal, writeLocal } from '@/foundation/state/local-store'

const STORAGE_KEY = 'orbel.mobile.own.orbelsLayout'

export type OrbelsLayout = 'grid' | 'list'

/** How the user wants to see the orbels, remembered on the device. */
export function useOrbelsLayout(): [OrbelsLayout, (layout: OrbelsLayout) => void] {
  const [layout, setLayout] = useState<OrbelsLayout>(() =>
    readLocal(STORAGE_KEY) === 'list' ? 'list' : 'grid',
  )
  return [
    layout,
    (next) => {
      setLayout(next)
      writeLocal(STORAGE_KEY, next)
    },
  ]
}
