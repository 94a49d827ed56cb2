import type { EditorState } from '@codemirror/state'
import { matchesOutsideCode } from '@/foundation/markdown/outside-code'
import { isInlineImageSource } from '@/vault/text/wikilinks'

interface ImageMarkdown {
  from: number
  to: number
  src: string
  alt: string
}

const IMAGE = /!\[\[([^\]]+)\]\]|!\[([^\]]*)\]\(([^)]*)\)/g

/** Pictures may also be written into the note itself. */
const isPicture = (src: string) => isInlineImageSource(src) || /^data:image\//i.test(src)

/** The pictures of a line that begins at the place. */
export function* imagesOf(line: string, start: number): Generator<ImageMarkdown> {
  if (!line.includes('![')) return
  for (const match of matchesOutsideCode(line, IMAGE)) {
    const [written, embedded, alt = '', linked = ''] = match
    const src = (embedded ?? linked).trim()
    const from = start + match.index
    if (isPicture(src)) yield { from, to: from + written.length, src, alt: embedded ? src : alt }
  }
}

/** The picture whose markdown holds the place, its ends included. */
export function imageMarkdownAt(state: EditorState, place: number): ImageMarkdown | null {
  const line = state.doc.lineAt(place)
  for (const image of imagesOf(line.text, line.from)) {
    if (image.from <= place && image.to >= place) return image
  }
  return null
}
