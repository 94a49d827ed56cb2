import type { EditorState } from '@codemirror/state'
import { matchesOutsideCode } from '@/foundation/markdown/outside-code'
import { EMBED } from '@/foundation/markdown/wikilink-text'
import { isInlineImageSource, parseEmbed } from '@/vault/text/wikilinks'

export interface DrawnPicture {
  /** As it is written in the note. */
  markdown: string
  src: string
  alt: string
  /** In pixels. */
  width?: number
}

interface ImageMarkdown extends DrawnPicture {
  from: number
  to: number
}

const IMAGE = new RegExp(String.raw`${EMBED.source}|!\[([^[\]]*)\]\(([^)]*)\)`, 'g')

/** Pictures may also be written into the note itself. */
const isPicture = (src: string) => isInlineImageSource(src) || /^data:image\//i.test(src)

/** The pictures of a line that begins at the place. */
export function* imagesOf(line: string, start: number): Generator<ImageMarkdown> {
  if (!line.includes('![')) return
  for (const match of matchesOutsideCode(line, IMAGE)) {
    const [markdown, embedded, alt = '', linked = ''] = match
    const picture = embedded ? parseEmbed(embedded) : { src: linked.trim(), alt }
    const from = start + match.index
    if (!isPicture(picture.src)) continue
    yield { markdown, ...picture, from, to: from + markdown.length }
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
