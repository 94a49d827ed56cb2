import type { ReactNode, SVGProps } from 'react'

export interface IconProps extends SVGProps<SVGSVGElement> {
  size?: number
}

/** What all icons share; whatever the caller sets comes after it and wins. */
export function iconSvgProps(size: number, own: SVGProps<SVGSVGElement>): SVGProps<SVGSVGElement> {
  return {
    width: size,
    height: size,
    viewBox: '0 0 24 24',
    fill: 'none',
    stroke: 'currentColor',
    strokeWidth: 1.75,
    strokeLinecap: 'round',
    strokeLinejoin: 'round',
    // An icon with a name stands for a text; the others are decoration.
    'aria-hidden': own['aria-label'] ? undefined : true,
    role: own['aria-label'] ? 'img' : undefined,
    ...own,
  }
}

const Drawing = ({ size = 16, children, ...own }: IconProps) => (
  <svg aria-hidden="true" {...iconSvgProps(size, own)}>
    {children}
  </svg>
)

const icon =
  (drawing: ReactNode, defaults: IconProps = {}) =>
  (own: IconProps) => (
    <Drawing {...defaults} {...own}>
      {drawing}
    </Drawing>
  )

const rotated = (degrees: number[], shape: string) =>
  degrees.map((angle) => <path key={angle} d={shape} transform={`rotate(${angle} 12 12)`} />)

const EIGHTHS = [0, 45, 90, 135, 180, 225, 270, 315]

const FOLDER =
  'M4.5 4.5h4.2a1.5 1.5 0 0 1 1.2.6L11.35 7h8.15A1.5 1.5 0 0 1 21 8.5V18a1.5 1.5 0 0 1-1.5 1.5h-15A1.5 1.5 0 0 1 3 18V6a1.5 1.5 0 0 1 1.5-1.5Z'

const PAGE = (
  <>
    <path d="M13.5 3H7a1.5 1.5 0 0 0-1.5 1.5v15A1.5 1.5 0 0 0 7 21h10a1.5 1.5 0 0 0 1.5-1.5V8Z" />
    <path d="M13.5 3v3.5A1.5 1.5 0 0 0 15 8h3.5" />
  </>
)

export const IconCloud = icon(
  <path d="M7 18.5a4.5 4.5 0 0 1-.6-8.96 6 6 0 0 1 11.5 1.1 4 4 0 0 1-.4 7.86Z" />,
)

export const IconMonitor = icon(
  <>
    <rect x="3" y="4" width="18" height="12.5" rx="2" />
    <path d="M12 16.5V20M8.5 20h7" />
  </>,
)

export const IconBook = icon(
  <path d="M12 7.2c-1.8-1.5-4.4-2.2-8-2.2a1 1 0 0 0-1 1v11.2a1 1 0 0 0 1 1c3.6 0 6.2.7 8 2.2 1.8-1.5 4.4-2.2 8-2.2a1 1 0 0 0 1-1V6a1 1 0 0 0-1-1c-3.6 0-6.2.7-8 2.2Zm0 0v13.2" />,
)

export const IconGear = icon(
  <>
    {rotated(
      EIGHTHS,
      'M9.14 5.68l.41-.17q.7-.29.76-1.03l.08-1q.06-.75.81-.75h1.6q.75 0 .81.75l.08 1q.06.74.76 1.03l.41.17',
    )}
    <circle cx="12" cy="12" r="3" />
  </>,
)

export const IconPlus = icon(<path d="M12 5v14M5 12h14" />)

export const IconClose = icon(<path d="m6 6 12 12M18 6 6 18" />)

export const IconDots = icon(
  <g fill="currentColor">
    <circle cx="6" cy="12" r="1.1" />
    <circle cx="12" cy="12" r="1.1" />
    <circle cx="18" cy="12" r="1.1" />
  </g>,
)

export const IconArrowUp = icon(<path d="M12 19V5M5.75 11.25 12 5l6.25 6.25" />)

export const IconChevronRight = icon(<path d="m9 6 6 6-6 6" />)

export const IconChevronDown = icon(<path d="m6 9 6 6 6-6" />)

export const IconCheck = icon(<path d="m5 12.75 4.5 4.5L19 7.25" />)

export const IconExternalLink = icon(
  <path d="M18 13.75V18a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2V8a2 2 0 0 1 2-2h4.25M14.25 4H20v5.75M20 4l-8.75 8.75" />,
)

export const IconFolder = icon(<path d={FOLDER} />)

export const IconFolderPlus = icon(
  <>
    <path d={FOLDER} />
    <path d="M12 10.5V16M9.25 13.25h5.5" />
  </>,
)

export const IconFolderMove = icon(
  <>
    <path d={FOLDER} />
    <path d="M8.75 13.25h6.5M12.75 10.5l2.75 2.75L12.75 16" />
  </>,
)

const FILE_MARKS = {
  note: <path d="M9 12.75h6M9 16.25h3.5" />,
  text: <path d="M9 12.75h6M9 16.25h3.5" />,
  pdf: (
    <path
      strokeWidth="1.3"
      d="M8.75 17v-5h1.1a1.45 1.45 0 0 1 0 2.9h-1.1M13 12v5h.6a2 2 0 0 0 2-2v-1a2 2 0 0 0-2-2Z"
    />
  ),
  image: (
    <>
      <path strokeWidth="1.5" d="m8.25 17.5 2.6-3.25 1.65 1.75 1.25-1.25 2 2.75" />
      <circle cx="14.25" cy="11.75" r=".75" fill="currentColor" strokeWidth=".5" />
    </>
  ),
  video: <path d="M10.25 12v5l4-2.5Z" fill="currentColor" strokeWidth="1.25" />,
  audio: (
    <>
      <path strokeWidth="1.4" d="M10.5 16.5v-4.25l4.5-1v4.5" />
      <g fill="currentColor" strokeWidth=".75">
        <circle cx="9.5" cy="16.5" r="1" />
        <circle cx="14" cy="15.75" r="1" />
      </g>
    </>
  ),
  other: null,
}

export type FileMark = keyof typeof FILE_MARKS

export const IconFile = ({ kind = 'other', ...own }: IconProps & { kind?: FileMark }) => (
  <Drawing {...own}>
    {PAGE}
    {FILE_MARKS[kind]}
  </Drawing>
)

export const IconFilePlus = icon(
  <>
    {PAGE}
    <path d="M12 11.5V17M9.25 14.25h5.5" />
  </>,
)

export const IconHalfCircle = icon(
  <>
    <circle cx="12" cy="12" r="8.5" />
    <path d="M12 3.5a8.5 8.5 0 0 1 0 17Z" fill="currentColor" stroke="none" />
  </>,
)

export const IconGlobe = icon(
  <>
    <circle cx="12" cy="12" r="8.75" />
    <path d="M3.25 12h17.5M12 3.25c2.4 2.5 3.6 5.4 3.6 8.75s-1.2 6.25-3.6 8.75c-2.4-2.5-3.6-5.4-3.6-8.75s1.2-6.25 3.6-8.75Z" />
  </>,
)

export const IconChatBubble = icon(
  <path d="M5.75 4.5h12.5A2.75 2.75 0 0 1 21 7.25v7A2.75 2.75 0 0 1 18.25 17H11l-4.3 3.2a.75.75 0 0 1-1.2-.6V17A2.6 2.6 0 0 1 3 14.25v-7A2.75 2.75 0 0 1 5.75 4.5Z" />,
)

export const IconBrain = icon(
  <>
    <path d="M12 5.6a2.6 2.6 0 0 0-5 .7 3.3 3.3 0 0 0-2.3 5 3.4 3.4 0 0 0 1 5.6A3.2 3.2 0 0 0 12 17.4M12 5.6a2.6 2.6 0 0 1 5 .7 3.3 3.3 0 0 1 2.3 5 3.4 3.4 0 0 1-1 5.6A3.2 3.2 0 0 1 12 17.4M12 5.6V21" />
    <path d="M8.25 10.25a2.5 2.5 0 0 0 2-1.5M15.75 10.25a2.5 2.5 0 0 1-2-1.5M7.75 14a2.6 2.6 0 0 1 2.25 1.25M16.25 14A2.6 2.6 0 0 0 14 15.25" />
  </>,
)

export const IconLock = icon(
  <>
    <rect x="5" y="10.5" width="14" height="9.75" rx="2" />
    <path d="M8 10.5v-3a4 4 0 0 1 8 0v3M12 14.5v1.75" />
  </>,
)

export const IconSun = icon(
  <>
    <circle cx="12" cy="12" r="3.75" />
    {rotated(EIGHTHS, 'M12 3v1.75')}
  </>,
)

export const IconMoon = icon(
  <path d="M20.25 14.1A8.6 8.6 0 1 1 9.9 3.75a6.9 6.9 0 0 0 10.35 10.35Z" />,
)

export const IconPin = icon(
  <path d="M8 3.75h8M9.25 3.75v5.1l-2.6 3.3a1 1 0 0 0-.2.6v1.5h11.1v-1.5a1 1 0 0 0-.2-.6l-2.6-3.3v-5.1M12 14.25V21" />,
  { size: 12 },
)

export const IconCopy = icon(
  <path d="M10.5 8.5h8a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2h-8a2 2 0 0 1-2-2v-8a2 2 0 0 1 2-2ZM5.5 15.5a2 2 0 0 1-2-2v-8a2 2 0 0 1 2-2h8a2 2 0 0 1 2 2" />,
  { size: 15 },
)

export const IconPencil = icon(
  <path d="m4 20 .95-4.15L15.6 5.2a1.9 1.9 0 0 1 2.7 0l.5.5a1.9 1.9 0 0 1 0 2.7L8.15 19.05ZM13.5 20H20" />,
  { size: 15 },
)

export const IconWaveform = icon(
  <>
    <rect x="3" y="9" width="2" height="6" rx="1" />
    <rect x="7" y="6.5" width="2" height="11" rx="1" />
    <rect x="11" y="4" width="2" height="16" rx="1" />
    <rect x="15" y="6.5" width="2" height="11" rx="1" />
    <rect x="19" y="9" width="2" height="6" rx="1" />
  </>,
  { fill: 'currentColor', stroke: 'none' },
)

export const IconKeyboard = icon(
  <>
    <rect x="2.75" y="6" width="18.5" height="12" rx="2.25" />
    <path d="M7 10.25h.01M12 10.25h.01M17 10.25h.01M8.5 14h7" />
  </>,
)

export const IconCamera = icon(
  <>
    <path d="M4.75 7.25h2.3a1 1 0 0 0 .85-.45l.95-1.5a1 1 0 0 1 .85-.45h4.6a1 1 0 0 1 .85.45l.95 1.5a1 1 0 0 0 .85.45h2.3A1.75 1.75 0 0 1 21 9v8.75a1.75 1.75 0 0 1-1.75 1.75H4.75A1.75 1.75 0 0 1 3 17.75V9a1.75 1.75 0 0 1 1.75-1.75Z" />
    <circle cx="12" cy="13" r="3.4" />
  </>,
  { size: 22 },
)

export const IconImage = icon(
  <>
    <rect x="3" y="4.5" width="18" height="15" rx="2.25" />
    <circle cx="8.25" cy="9.5" r="1.5" />
    <path d="m3.5 17 4.4-3.9a1 1 0 0 1 1.35 0l2.75 2.5 3.1-3.15a1 1 0 0 1 1.4 0L20.75 16.5" />
  </>,
  { size: 22 },
)

export const IconPhone = icon(
  <>
    <rect x="6.75" y="2.75" width="10.5" height="18.5" rx="2.25" />
    <path d="M11 5.75h2M10.25 18.25h3.5" />
  </>,
  { size: 22 },
)

export const IconBell = icon(
  <path d="M6.5 16.25c.85-1 1.25-2.2 1.25-4.5v-1a4.25 4.25 0 0 1 8.5 0v1c0 2.3.4 3.5 1.25 4.5ZM10.25 19.25a2 2 0 0 0 3.5 0M12 6.5V4.75" />,
)

export const IconBolt = icon(<path d="M13.25 3 5.5 13.5h5.75L10.5 21l8-11h-6Z" />)

export const IconWarning = icon(
  <path d="M10.3 4.85 3.05 17.3a2 2 0 0 0 1.7 3h14.5a2 2 0 0 0 1.7-3L13.7 4.85a2 2 0 0 0-3.4 0ZM12 9.5v4.25M12 16.9h.01" />,
)

export const IconArchive = icon(
  <>
    <rect x="3" y="4.25" width="18" height="4.75" rx="1.25" />
    <path d="M4.75 9v8.75a2 2 0 0 0 2 2h10.5a2 2 0 0 0 2-2V9M10 13h4" />
  </>,
)

export const IconTrash = icon(
  <path d="M4 6.75h16M9 6.75V5a1.25 1.25 0 0 1 1.25-1.25h3.5A1.25 1.25 0 0 1 15 5v1.75M6 6.75l.8 11.85a1.75 1.75 0 0 0 1.75 1.65h6.9a1.75 1.75 0 0 0 1.75-1.65L18 6.75M10 11v5M14 11v5" />,
)

export const IconPlay = icon(
  <path d="M7.5 5.3v13.4a.85.85 0 0 0 1.3.7l10.5-6.7a.85.85 0 0 0 0-1.4L8.8 4.6a.85.85 0 0 0-1.3.7Z" />,
)

export const IconRefresh = icon(<path d="M19.5 12a7.5 7.5 0 1 1-2.2-5.3L19.75 9M19.75 4.25V9H15" />)

export const IconChevronLeft = icon(<path d="m15 6-6 6 6 6" />)

export const IconArrowLeft = icon(<path d="M19 12H5M11.25 5.75 5 12l6.25 6.25" />)

export const IconSearch = icon(
  <>
    <circle cx="10.75" cy="10.75" r="6.75" />
    <path d="m15.75 15.75 4.75 4.75" />
  </>,
)

export const IconSidebarLeft = icon(
  <>
    <rect x="3" y="4.5" width="18" height="15" rx="2.5" />
    <path d="M9 4.5v15" />
  </>,
)

export const IconSidebarRight = icon(
  <>
    <rect x="3" y="4.5" width="18" height="15" rx="2.5" />
    <path d="M15 4.5v15" />
  </>,
)

export const IconLogout = icon(
  <path d="M10.5 4h-4a2 2 0 0 0-2 2v12a2 2 0 0 0 2 2h4M10 12h10.25M16.25 8l4 4-4 4" />,
)

export const IconBulb = icon(
  <path d="M9 16v-.35c0-.9-.45-1.7-1.1-2.35a5.8 5.8 0 1 1 8.2 0c-.65.65-1.1 1.45-1.1 2.35V16ZM9.25 18.75h5.5M10.5 21.25h3" />,
)

export const IconWrench = icon(
  <path d="m16.4 3.4-2.8 2.8.6 3.6 3.6.6 2.8-2.8a5.2 5.2 0 0 1-6.96 5.24l-6.8 6.8a1.75 1.75 0 0 1-2.48-2.48l6.8-6.8A5.2 5.2 0 0 1 16.4 3.4Z" />,
)

export const IconList = icon(<path d="M9 6h11M9 12h11M9 18h11M4.5 6h.01M4.5 12h.01M4.5 18h.01" />)

export const IconGrid = icon(
  <>
    <rect x="4" y="4" width="6.5" height="6.5" rx="1.75" />
    <rect x="13.5" y="4" width="6.5" height="6.5" rx="1.75" />
    <rect x="4" y="13.5" width="6.5" height="6.5" rx="1.75" />
    <rect x="13.5" y="13.5" width="6.5" height="6.5" rx="1.75" />
  </>,
)

export const IconExpand = icon(rotated([0, 90, 180, 270], 'M4 9V5.75A1.75 1.75 0 0 1 5.75 4H9'))

export const IconPointer = icon(
  <path d="m6 4.5 12.5 5.6a.6.6 0 0 1-.05 1.1l-5.1 1.75a1 1 0 0 0-.6.6l-1.75 5.1a.6.6 0 0 1-1.1.05L5.2 5.3a.6.6 0 0 1 .8-.8Z" />,
)

export const IconHome = icon(
  <path d="m3.75 11.4 7.3-6.4a1.45 1.45 0 0 1 1.9 0l7.3 6.4M5.75 9.75V18a1.75 1.75 0 0 0 1.75 1.75h9A1.75 1.75 0 0 0 18.25 18V9.75M9.75 19.75v-5h4.5v5" />,
)
