import type { SVGProps } from 'react'

/** The product's mark: a small robot, looking ahead. The theme colours it. */
export const BrandMark = (own: SVGProps<SVGSVGElement>) => (
  <svg viewBox="157 150 710 710" aria-hidden="true" focusable="false" {...own}>
    <circle cx="512" cy="505" r="355" fill="var(--brand-mark-bg)" />
    <g fill="var(--brand-mark-fg)">
      <path d="M426 570v66c0 62-116 64-166 126a357 357 0 0 0 504 0c-50-62-166-64-166-126v-66Z" />
      <path d="M304 448c0-88 76-146 178-146h106c60 0 96 34 96 94v98c0 60-36 94-96 94H482c-102 0-178-52-178-140Z" />
      <circle cx="308" cy="452" r="42" />
      <rect x="664" y="400" width="58" height="94" rx="29" />
      <path
        d="m426 326-36-82"
        stroke="var(--brand-mark-fg)"
        strokeWidth="32"
        strokeLinecap="round"
      />
      <circle cx="384" cy="232" r="34" />
    </g>
    <rect
      x="470"
      y="392"
      width="190"
      height="96"
      rx="48"
      transform="rotate(3.5 565 440)"
      fill="var(--brand-mark-visor, var(--brand-mark-bg))"
    />
  </svg>
)
