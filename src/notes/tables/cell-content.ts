import type { EditorView } from '@codemirror/view'
import { EMBED } from '@/foundation/markdown/wikilink-text'
import { decoded } from '@/foundation/values/decoded'
import { parseEmbed, parseWikilink } from '@/vault/text/wikilinks'
import { element, makeEditable } from '../live/elements'
import { imageWrapper, loadImage } from '../live/images/drawn-image'

/**
 * Pictures and links, whose names and addresses may have brackets in pairs, as in "[[1]](https://…)";
 * everything else in a cell is text as it stands.
 */
const PIECES = new RegExp(
  String.raw`${EMBED.source}|\[\[([^[\]]+)\]\](?!\((?:<|[a-z]+://))|!?\[((?:[^[\]]|\[[^[\]]*\](?!\())*)\]\(((?:[^()]|\([^()]*\))+)\)`,
  'g',
)

/** What a cell shows for its markdown. */
function tableCellToHtml(markdown: string): DocumentFragment {
  const content = document.createDocumentFragment()
  const text = markdown.replace(/<br\s*\/?>/gi, '\n')
  let end = 0
  for (const match of text.matchAll(PIECES)) {
    const piece = drawnPiece(match)
    content.append(
      text.slice(end, match.index),
      text[match.index - 1] === '\n' ? beginningLine(piece) : piece,
    )
    end = match.index + match[0].length
  }
  content.append(text.slice(end), document.createElement('br'))
  content.normalize()
  return content
}

/**
 * Browsers know no place for the caret between a line break and a piece that they can't edit: words in
 * front of it would land above. The box around it begins with such a place.
 */
function beginningLine(piece: HTMLElement): HTMLElement {
  const box = element('span', 'cm-table-line-start')
  box.append(piece)
  return box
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
  return drawnLink('cm-live-table-link', label, address ?? '', written)
}

/** A link comes and goes as a whole: words beside it would be taken into it otherwise. */
function drawnLink(className: string, shown: string, target: string, markdown: string) {
  const link = element('a', className, shown)
  link.contentEditable = 'false'
  Object.assign(link.dataset, { target, markdown })
  return link
}

/** The markdown of what a cell shows, or of a part of that, with its lines below each other. */
export function textOfCell(shown: Node): string {
  const copy = document.createDocumentFragment()
  copy.append(shown.cloneNode(true))
  for (const wrapper of copy.querySelectorAll('.cm-table-image-wrapper')) {
    wrapper.replaceWith(wrapper.querySelector('.cm-table-image-md')?.textContent ?? '')
  }
  for (const link of copy.querySelectorAll('a')) link.replaceWith(link.dataset.markdown ?? '')
  return (copy.textContent ?? '').replaceAll('\u00a0', ' ')
}

/** The markdown of a cell that may have been typed into. */
export const tableCellFromDom = (cell: HTMLElement): string =>
  textOfCell(cell).replaceAll('\n', '<br>').trim()

export function fillTableCell(cell: HTMLElement, text: string, view: EditorView): void {
  cell.replaceChildren(tableCellToHtml(text))
  for (const wrapper of cell.querySelectorAll<HTMLElement>('.cm-table-image-wrapper')) {
    loadImage(wrapper, view)
  }
}
