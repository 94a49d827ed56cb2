interface WikilinkTarget {
  /** Empty for a link within the same note. */
  note: string
  heading?: string
  /** What is shown instead of the target. */
  display?: string
}

/** Opens what a wikilink names, in place of the current note or beside it. */
export type WikilinkOpenHandler = (target: string, options: { mode: 'replace' | 'new' }) => void

/** The pictures that the editor draws; other embeds are notes. */
const IMAGE_PREVIEW_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.gif', '.webp']

export const isInlineImageSource = (source: string): boolean =>
  IMAGE_PREVIEW_EXTENSIONS.includes(source.slice(source.lastIndexOf('.')).toLowerCase())

interface EmbeddedFile {
  src: string
  alt: string
  /** In pixels. */
  width?: number
}

/** Behind the bar of an embed stands its width, or what it shows. In tables the bar is escaped. */
export function parseEmbed(text: string): EmbeddedFile {
  const [src = '', shown = ''] = text.split(/\\?\|/).map((piece) => piece.trim())
  return /^\d+$/.test(shown) ? { src, alt: src, width: Number(shown) } : { src, alt: shown || src }
}

/** Reads what stands between the brackets. */
export function parseWikilink(text: string): WikilinkTarget {
  const [link = '', display = ''] = text.split('|').map((piece) => piece.trim())
  const [note = '', heading = ''] = link.split('#').map((piece) => piece.trim())
  return { note, ...(heading && { heading }), ...(display && { display }) }
}

export function wikilinkTarget(text: string): string {
  const { note, heading } = parseWikilink(text)
  return heading ? `${note}#${heading}` : note
}
