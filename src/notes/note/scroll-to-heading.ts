import { listHeadings, normalizeHeadingText } from '@/vault/text/note-headings'

const HEADINGS = 'h1, h2, h3, h4, h5, h6'
/** A long note is drawn little by little, the part in sight first. */
const LONGEST_WAIT_MS = 10_000

/** Brings a heading of the note that is being read to the top. False when there is none. */
export async function scrollToHeading(page: HTMLElement, wanted: string): Promise<boolean> {
  const name = normalizeHeadingText(wanted)
  const isWanted = (text: string | null) => normalizeHeadingText(text ?? '') === name
  const findDrawn = (part: Element) =>
    [...part.querySelectorAll(HEADINGS)].find((heading) => isWanted(heading.textContent))
  const isAhead = (part: Element) =>
    part.matches('.is-waiting') &&
    listHeadings(linesOf(part)).some((heading) => isWanted(heading.text))
  const findPart = () =>
    [...page.querySelectorAll('.m-markdown-piece')].find(
      (piece) => isAhead(piece) || findDrawn(piece),
    )

  const part = await onceDrawn(page, findPart)
  if (!part) return false
  await holdInSight(page, part, () => findDrawn(part), { glides: true })
  return true
}

/** Looks for something in a note that grows little by little, until it has all or the user leaves it. */
export async function onceDrawn<Found>(page: HTMLElement, find: () => Found): Promise<Found> {
  let found = find()
  while (!found && page.isConnected && page.querySelector('.is-growing')) {
    await nextFrame()
    found = find()
  }
  return found
}

/** What is not drawn yet stands there as it was written, a paragraph in each element. */
function linesOf(part: Element): string {
  const texts = document.createTreeWalker(part, NodeFilter.SHOW_TEXT)
  const lines: string[] = []
  while (texts.nextNode()) lines.push(texts.currentNode.textContent ?? '')
  return lines.join('\n')
}

/** A glide over more than this would only blur. */
const GLIDE_SCREENS = 2
const GLIDE_MS = 500
/** After so many frames at the same place it stays there. */
const SETTLED_FRAMES = 10

/**
 * Brings a line to the top, or so many pixels below it, and keeps it there: parts of the note get
 * their real height only when they are near, and push it away again. The user's own finger ends it.
 */
export async function holdInSight(
  page: HTMLElement,
  part: Element,
  findLine: () => Element | undefined,
  { top = 0, glides = false },
): Promise<void> {
  const target = () => findLine() ?? part
  const distance = () => target().getBoundingClientRect().top - page.getBoundingClientRect().top
  const owner = new AbortController()
  const letGo = () => owner.abort()
  for (const event of ['pointerdown', 'wheel', 'keydown']) {
    page.addEventListener(event, letGo, { signal: owner.signal, passive: true })
  }
  if (glides && Math.abs(distance()) < GLIDE_SCREENS * page.clientHeight) {
    target().scrollIntoView({ behavior: 'smooth', block: 'start' })
    await new Promise((resolve) => setTimeout(resolve, GLIDE_MS))
  }
  const end = performance.now() + LONGEST_WAIT_MS
  let settled = 0
  while (!owner.signal.aborted && settled < SETTLED_FRAMES && performance.now() < end) {
    const before = distance()
    target().scrollIntoView({ block: 'start' })
    page.scrollTop -= top
    await nextFrame()
    const isThere = findLine() !== undefined && Math.abs(distance() - before) < 1
    settled = isThere ? settled + 1 : 0
  }
  letGo()
}

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))
