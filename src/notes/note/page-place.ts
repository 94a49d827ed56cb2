import { findPlace, type ReadingPlace } from '../editor/reading-place'
import { holdInSight, onceDrawn } from './scroll-to-heading'

const LINES = 'p, li, h1, h2, h3, h4, h5, h6, tr, pre'

const linesOf = (part: Element) => [...part.querySelectorAll<HTMLElement>(LINES)]

/** Where somebody is who reads the note on this page. */
export function placeOnPage(page: HTMLElement): ReadingPlace {
  const view = page.getBoundingClientRect()
  const lines = [...page.querySelectorAll('.m-markdown-piece')]
    .filter((piece) => {
      const { top, bottom } = piece.getBoundingClientRect()
      return bottom > view.top && top < view.bottom
    })
    .flatMap(linesOf)
    .map((line) => ({
      // biome-ignore lint/performance/useDomNodeTextContent: it knows where a line ends
      text: line.innerText.trimStart().split('\n', 1)[0] ?? '',
      top: line.getBoundingClientRect().top - view.top,
    }))
    .filter(({ top }) => top >= 0 && top < view.height)
  return { lines, share: page.scrollTop / page.scrollHeight }
}

/** Brings the page to where the reader was in the editor. */
export async function showPlaceOnPage(page: HTMLElement, place: ReadingPlace): Promise<void> {
  const find = (part: Element, place: ReadingPlace) => {
    const lines = linesOf(part)
    const texts = lines.map((line) => line.textContent)
    const found = findPlace(place, texts)
    return found && { ...found, element: lines[found.index] }
  }
  const found = await onceDrawn(page, () => find(page, place))
  const part = found?.element?.closest('.m-markdown-piece')
  const hasUserScrolled = page.scrollTop > 0
  if (!found?.element || !part || hasUserScrolled) return
  // Its part may be drawn anew.
  const lines = linesOf(part)
  const inPart = { lines: [found.line], share: lines.indexOf(found.element) / lines.length }
  await holdInSight(page, part, () => find(part, inPart)?.element, { top: found.line.top })
}
