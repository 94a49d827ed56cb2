import type { EditorView } from '@codemirror/view'
import { EMBED } from '@/foundation/markdown/wikilink-text'
import { decoded } from '@/foundation/values/decoded'
import { parseEmbed, parseWikilink } from '@/vault/text/wikilinks'
import { element, makeEditable } from '../live/elements'
import { imageWrapper, loadImage } from '../live/images/drawn-image'

/** Pictures, links and line breaks; everything else in a cell is text as it stands. */
const PIECES = new RegExp(
  String.raw`${EMBED.source}|\[\[([^[\]]+)\]\]|!?\[([^[\]]*)\]\((.+?)\)|<br\s*\/?>`,
  'gi',
)

/** What a cell shows for its markdown. */
function tableCellToHtml(text: string): DocumentFragment {
  const content = document.createDocumentFragment()
  let end = 0
  for (const match of text.matchAll(PIECES)) {
    content.append(text.slice(end, match.index), drawnPiece(match))
    end = match.index + match[0].length
  }
  content.append(text.slice(end))
  // The caret gets behind the last line only where something follows it.
  content.append(element('br', 'cm-table-trailing-br'))
  content.normalize()
  return content
}

function drawnPiece(match: RegExpExecArray): HTMLElement {
  const [written, embedded, wikilink, label = '', address] = match
  if (written.startsWith('!')) {
    const picture = embedded ? parseEmbed(embedded) : { src: address ?? '', alt: label }
    const wrapper = imageWrapper({ markdown: written, ...picture })
    wrapper.dataset[embedded ? 'wikiImage' : 'mdImage'] = 'true'
    const markdown = wrapper.firstElementChild
    if (markdown instanceof HTMLElement) makeEditable(markdown)
    return wrapper
  }
  if (wikilink !== undefined) {
    const shown = parseWikilink(wikilink).display ?? decoded(wikilink)
    return drawnLink('cm-live-table-wikilink', shown, wikilink, written)
  }
  if (address !== undefined) return drawnLink('cm-live-table-link', label, address, written)
  return document.createElement('br')
}

/** A link comes and goes as a whole: words beside it would be taken into it otherwise. */
function drawnLink(className: string, shown: string, target: string, markdown: string) {
  const link = element('a', className, shown)
  link.contentEditable = 'false'
  Object.assign(link.dataset, { target, markdown })
  return link
}

/** The markdown of a cell that may have been typed into. */
export function tableCellFromDom(cell: HTMLElement): string {
  const copy = cell.cloneNode(true) as HTMLElement
  for (const wrapper of copy.querySelectorAll('.cm-table-image-wrapper')) {
    wrapper.replaceWith(wrapper.querySelector('.cm-table-image-md')?.textContent ?? '')
  }
  for (const link of copy.querySelectorAll('a')) link.replaceWith(link.dataset.markdown ?? '')
  const last = copy.lastChild
  if (last instanceof HTMLBRElement) last.remove()
  for (const lineBreak of copy.querySelectorAll('br')) lineBreak.replaceWith('\n')
  return (copy.textContent ?? '').replaceAll('\u00a0', ' ').replaceAll('\n', '<br>').trim()
}

export function fillTableCell(cell: HTMLElement, text: string, view: EditorView): void {
  cell.replaceChildren(tableCellToHtml(text))
  for (const wrapper of cell.querySelectorAll<HTMLElement>('.cm-table-image-wrapper')) {
    loadImage(wrapper, view)
  }
}
