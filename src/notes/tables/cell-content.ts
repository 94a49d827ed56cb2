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
    const link = element('a', 'cm-live-table-wikilink', shownFor(wikilink))
    link.dataset.target = wikilink
    link.contentEditable = 'false'
    return link
  }
  if (address !== undefined) {
    const link = element('a', 'cm-live-table-link', label)
    link.dataset.target = address
    link.contentEditable = 'false'
    return link
  }
  return document.createElement('br')
}

const shownFor = (wikilink: string) => parseWikilink(wikilink).display ?? decoded(wikilink)

/** The markdown of a cell that may have been typed into. */
export function tableCellFromDom(cell: HTMLElement): string {
  const copy = cell.cloneNode(true) as HTMLElement
  for (const wrapper of copy.querySelectorAll('.cm-table-image-wrapper')) {
    wrapper.replaceWith(wrapper.querySelector('.cm-table-image-md')?.textContent ?? '')
  }
  for (const link of copy.querySelectorAll<HTMLElement>('a')) link.replaceWith(linkMarkdown(link))
  const last = copy.lastChild
  if (last instanceof HTMLBRElement) last.remove()
  for (const lineBreak of copy.querySelectorAll('br')) lineBreak.replaceWith('\n')
  return (copy.textContent ?? '').replaceAll('\u00a0', ' ').replaceAll('\n', '<br>').trim()
}

/** The words of a link may have been changed. What it leads to stays, unless they were just that. */
function linkMarkdown({ textContent, dataset: { target = '' }, className }: HTMLElement): string {
  const text = textContent ?? ''
  if (!text) return ''
  if (className !== 'cm-live-table-wikilink') return `[${text}](${target})`
  if (text === shownFor(target)) return `[[${target}]]`
  return parseWikilink(target).display === undefined
    ? `[[${text}]]`
    : `[[${target.split('|')[0]}|${text}]]`
}

export function fillTableCell(cell: HTMLElement, text: string, view: EditorView): void {
  cell.replaceChildren(tableCellToHtml(text))
  for (const wrapper of cell.querySelectorAll<HTMLElement>('.cm-table-image-wrapper')) {
    loadImage(wrapper, view)
  }
}
