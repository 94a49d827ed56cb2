import type { CSSProperties } from 'react'
import { lettersOf } from '@/foundation/values/letters'
import { programHue } from '../links/shortcut-icon'

/** The program's first letter on its own colour, as on the home screen. */
export function ProgramMark({
  name,
  pkg,
  size = 44,
}: {
  name: string
  pkg: string
  size?: number
}) {
  const [letter = 'O'] = lettersOf((name || pkg).trim())
  const style = { '--m-hue': programHue(pkg), '--m-mark-size': `${size}px` } as CSSProperties
  return (
    <span className="m-program-mark" style={style} aria-hidden="true">
      {letter.toUpperCase()}
    </span>
  )
}
