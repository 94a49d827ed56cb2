import { listHeadings, normalizeHeadingText } from '@/vault/text/note-headings'

const HEADINGS = 'h1, h2, h3, h4, h5, h6'
/** A long note is drawn little by little, the part in sight first. */
const LONGEST_WAIT_MS = 1000

/** Brings a heading of the note that is being read to the top. False when there is none. */
export async function scrollToHeading(page: HTMLElement, wanted: string): Promise<boolean> {
  const name = normalizeHeadingText(wanted)
  const isWanted = (text: string | null) => normalizeHeadingText(text ?? '') === name
  const findDrawn = (part: Element) =>
    [...part.querySelectorAll(HEADINGS)].find((heading) => isWanted(heading.textContent))
  const isAhead = (part: Element) =>
    part.matches('.is-waiting') &&
    listHeadings(part.textContent ?? '').some((heading) => isWanted(heading.text))

  const findPart = () =>
    [...page.querySelectorAll('.m-markdown-piece')].find(
      (piece) => isAhead(piece) || findDrawn(piece),
    )
  while (!findPart() && page.querySelector('.is-growing')) await nextFrame()
  const part = findPart()
  if (!part) return false
  if (!findDrawn(part)) {
    part.scrollIntoView()
    const end = performance.now() + LONGEST_WAIT_MS
    while (!findDrawn(part) && performance.now() < end) await nextFrame()
  }
  findDrawn(part)?.scrollIntoView({ behavior: 'smooth', block: 'start' })
  return true
}

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))
