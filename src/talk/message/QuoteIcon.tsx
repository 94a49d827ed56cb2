import { iconSvgProps } from '@/foundation/widgets/icons'

/** An arrow back to the message that another one answers. */
export const QuoteIcon = ({ size = 16 }: { size?: number }) => (
  <svg aria-hidden="true" {...iconSvgProps(size, {})}>
    <path d="M9 7 4 12l5 5M4.5 12H14a6 6 0 0 1 6 6" />
  </svg>
)
