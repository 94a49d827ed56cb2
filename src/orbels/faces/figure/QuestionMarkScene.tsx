import { type CSSProperties, useState } from 'react'
import { FIGURE_INK } from './figure-tones'

/** A question mark that falls beside the figure's head again and again. */
export function QuestionMarkScene() {
  // Times of its own, so that several figures don't ask in step; kept, so that drawing again
  // doesn't begin the fall anew.
  const [times] = useState(() => ({
    '--question-cycle': `${4 + 3 * Math.random()}s`,
    '--question-delay': `${0.2 + 2.5 * Math.random()}s`,
  }))
  return (
    <g transform="translate(53 19) rotate(12)">
      <text
        className="orbel-figure-question"
        style={times as CSSProperties}
        textAnchor="middle"
        fill="#F59E0B"
        stroke={FIGURE_INK}
        strokeWidth={2.5}
      >
        ?
      </text>
    </g>
  )
}
