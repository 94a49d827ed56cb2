import { decoded } from '../values/decoded'
import { replaceOutsideCode } from './outside-code'

/** Marks the addresses of links and pictures that were written as [[…]]; their target follows. */
const WIKILINK_URL_PREFIX = 'http://orbel-wikilink/'

const EMBED = /!\[\[((?:(?!\]\]|!\[\[).)+)\]\]/g
/** In tables the bar before the shown text is escaped. */
const WIKILINK = /\[\[([^[\]|#\n]+?)(?:#[^[\]|\n]*?)?(?:\\?\|([^[\]\n]*))?\]\]/g

/** Rewrites embeds as pictures and wikilinks as links, all under the prefix above. */
export function wikilinksToMarkdownLinks(text: string): string {
  if (!text.includes('[[')) return text
  const withPictures = replaceOutsideCode(
    text,
    EMBED,
    ([, inner = '']) => `![${inner}](${wikilinkUrl(inner)})`,
  )
  return replaceOutsideCode(withPictures, WIKILINK, ([written, target = '', shown = '']) =>
    target.trim() ? `[${shown.trim() || nameOf(target)}](${wikilinkUrl(target.trim())})` : written,
  )
}

/** A backslash before a bracket would begin a formula. */
const nameOf = (target: string) =>
  decoded(target.trim()).replaceAll('[', '&#91;').replaceAll(']', '&#93;')

const HEADING_LINK = /\[\[#([^[\]|#\n]+)(?:\\?\|([^[\]\n]*))?\]\]/g

/** Rewrites [[#Heading]], which leads to another place of the same note, in the same way. */
export function headingLinksToMarkdown(text: string): string {
  if (!text.includes('[[#')) return text
  return replaceOutsideCode(text, HEADING_LINK, ([, heading = '', shown = '']) => {
    const name = heading.trim()
    return `[${shown.trim() || name}](${wikilinkUrl(`#${name}`)})`
  })
}

/** Parentheses would end the address, and half an emoji can't be encoded. */
function wikilinkUrl(target: string): string {
  const encoded = encodeURIComponent(target.replace(/\p{Surrogate}/gu, '\ufffd'))
  return WIKILINK_URL_PREFIX + encoded.replaceAll('(', '%28').replaceAll(')', '%29')
}

/** The target that an address of a wikilink holds; null for any other address. */
export function wikilinkTargetOf(url: string | undefined): string | null {
  if (!url?.startsWith(WIKILINK_URL_PREFIX)) return null
  return decoded(url.slice(WIKILINK_URL_PREFIX.length))
}
