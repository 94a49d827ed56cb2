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
