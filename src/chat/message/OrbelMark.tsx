import { BrandMark } from '@/foundation/widgets/BrandMark'

/** An orbel beside what it says, until each has a face of its own. */
export const OrbelMark = ({ size }: { size: number }) => (
  <span className="m-orbel-mark" style={{ width: size, height: size }} aria-hidden="true">
    <BrandMark />
  </span>
)
