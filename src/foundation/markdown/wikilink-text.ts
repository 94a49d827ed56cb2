import { decoded } from '../values/decoded'
import { replaceOutsideCode } from './outside-code'

/** Marks the addresses of links and pictures that were written as [[…]]; their target follows. */
const WIKILINK_URL_PREFIX = 'http://orbel-wikilink/'

/**
 * [[file#heading|shown]], with "!" before it for an embed. In tables the bar is escaped. It ends before any
 * other bracket, or a line full of them would be read to its end for each one. "[[1]](https://…)" is a link
 * to a source.
 */
export const WIKILINK =
  /(?<opening>!?\[\[)(?<file>[^[\]|#\n]*?)(?:#(?<heading>[^[\]|\n]*?))?(?:\\?\|(?<shown>[^[\]\n]*))?\]\](?!\((?:<|[a-z]+:\/\/))/g

/** An embed, read as one: the name of a picture may have "#" and single brackets. */
export const EMBED = /!\[\[(?<embedded>(?:(?!\[\[|\]\]).)+)\]\]/g

const EITHER = new RegExp(`${EMBED.source}|${WIKILINK.source}`, 'g')

/**
 * Rewrites embeds as pictures and the others as links, all under the prefix above. Only a note has headings
 * that a link without a file could lead to.
 */
export function wikilinksToMarkdownLinks(text: string, isNote = false): string {
  if (!text.includes('[[')) return text
  return replaceOutsideCode(text, EITHER, ({ 0: written, groups = {} }) => {
    const { embedded, file = '', heading = '', shown = '' } = groups
    if (embedded) return `![${nameOf(embedded)}](${wikilinkUrl(embedded)})`
    const name = file.trim() || (isNote && heading.trim())
    if (!name) return written
    return `[${shown.trim() || nameOf(name)}](${wikilinkUrl(file.trim() || `#${name}`)})`
  })
}

/** The text with the words of its links alone. A number behind the bar of an embed is its width. */
export const wikilinksToWords = (text: string): string =>
  text.replace(WIKILINK, (written, opening, file, heading = '', shown = '') => {
    const words = opening === '![[' ? shown.replace(/^\d+$/, '') : shown
    return words.trim() || decoded(file.trim()) || heading.trim() || written
  })

/** A backslash before a bracket would begin a formula. */
const nameOf = (target: string) =>
  decoded(target.trim()).replaceAll('[', '&#91;').replaceAll(']', '&#93;')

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
