import { useMemo } from 'react'
import { webContentFrameAttrs } from '@/foundation/layout/frame-tags'
import { wrapArtifactDocument } from './artifact-document'
import './artifact-frame.css'

interface ArtifactFrameProps {
  title: string
  /** Tells the frames of the page apart; see `webContentFrameAttrs`. */
  kind: string
  label: string
  /** HTML or SVG. */
  content: string
  /** Where a phone keeps it, with the files beside it. Its web view loads those, but no page into a frame. */
  url?: string
}

/**
 * A page or drawing made by an agent. It may run scripts, but has no origin: nothing that belongs to
 * the app is within its reach.
 */
export function ArtifactFrame({ title, kind, label, content, url }: ArtifactFrameProps) {
  const tags = useMemo(() => webContentFrameAttrs(kind, label), [kind, label])
  const page = useMemo(() => wrapArtifactDocument(content, url), [content, url])
  return (
    <iframe
      title={title}
      className="m-artifact-frame"
      sandbox="allow-scripts allow-forms allow-popups"
      srcDoc={page}
      {...tags}
    />
  )
}
