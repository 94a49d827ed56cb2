import { cutText } from '@/foundation/values/cut-text'

interface FrameDescription {
  kind: string
  label: string
  srcBytes: number
  srcDocBytes: number
  title: string
}

/** The frames of the page, each of which costs the phone a process of its own. */
export interface FrameCensus {
  count: number
  byKind: Record<string, number>
  iframes: FrameDescription[]
}

export function iframeCensus(): FrameCensus {
  const iframes = [...document.querySelectorAll('iframe')].map(describeFrame)
  const byKind: Record<string, number> = {}
  for (const { kind } of iframes) byKind[kind] = (byKind[kind] ?? 0) + 1
  return { count: iframes.length, byKind, iframes }
}

export function describeFrame(frame: HTMLIFrameElement): FrameDescription {
  const { wcKind, wcLabel } = frame.dataset
  const src = frame.getAttribute('src') ?? ''
  return {
    kind: wcKind || 'unmarked',
    label: wcLabel || frame.title || cutText(src, 80) || '(no-label)',
    srcBytes: src.length,
    srcDocBytes: frame.srcdoc.length,
    title: frame.title,
  }
}

/** Tells one load of the page from the next in the logs. */
export const newBootId = () =>
  `${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 8)}`

interface HeapFigures {
  usedJSHeapSize: number
  jsHeapSizeLimit: number
}

const inMegabytes = (bytes: number | undefined) =>
  bytes === undefined ? null : Math.round(bytes / 1024 / 1024)

/** Memory of the page's scripts in MiB; null in web views that don't tell. */
export function heapUse(): { usedMb: number | null; limitMb: number | null } {
  const { memory } = performance as { memory?: HeapFigures }
  return {
    usedMb: inMegabytes(memory?.usedJSHeapSize),
    limitMb: inMegabytes(memory?.jsHeapSizeLimit),
  }
}
