import { useState } from 'react'
import { readLocal, writeLocal } from '@/foundation/state/local-store'

export type OrbelsLayout = 'grid' | 'list'

/** How the user wants to see the orbels of one host, remembered on the device. */
export function useOrbelsLayout(
  storageKey: string,
): [OrbelsLayout, (layout: OrbelsLayout) => void] {
  const [layout, setLayout] = useState<OrbelsLayout>(() =>
    readLocal(storageKey) === 'list' ? 'list' : 'grid',
  )
  return [
    layout,
    (next) => {
      setLayout(next)
      writeLocal(storageKey, next)
    },
  ]
}
