import type { CSSProperties } from 'react'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'

/** An orbel's initial, until each has a face of its own. */
export const OrbelFace = ({ orbel, size }: { orbel: CloudOrbelRecord; size: number }) => (
  <span
    className="m-orbel-face"
    style={{ '--m-face-size': `${size}px` } as CSSProperties}
    aria-hidden="true"
  >
    {[...orbel.name][0]?.toUpperCase()}
  </span>
)
