import { useLayoutEffect, useRef } from 'react'
import { cutText } from '../values/cut-text'

/**
 * A text as it was written, signs and all: a reply until it is complete. React need not look at its
 * paragraphs, which may be many.
 */
export function PlainText({ text }: { text: string }) {
  const box = useRef<HTMLDivElement>(null)
  const paragraphs = useRef<PlainParagraphs>(null)

  useLayoutEffect(() => {
    if (!box.current) return
    paragraphs.current ??= new PlainParagraphs(box.current)
    paragraphs.current.write(text)
  }, [text])

  return <div ref={box} className="m-plain-text" />
}

/** Where a paragraph ends: at an empty line. */
const PARAGRAPH_END = /\n[^\S\n]*\n\s*/g
/** A text without paragraphs is broken after a line, or at last anywhere: its end must stay cheap. */
const LONG_PARAGRAPH = 4000
/** A browser goes through all that stands beside a growing paragraph, but not into finished boxes. */
const PARAGRAPHS_PER_BOX = 30

function endOfParagraph(text: string): { end: number; next: number } | null {
  PARAGRAPH_END.lastIndex = 0
  const gap = PARAGRAPH_END.exec(text)
  // While only blanks follow, more of them may come.
  if (gap && PARAGRAPH_END.lastIndex < text.length && gap.index <= LONG_PARAGRAPH) {
    return { end: gap.index, next: PARAGRAPH_END.lastIndex }
  }
  if (text.length <= LONG_PARAGRAPH) return null
  const line = text.lastIndexOf('\n', LONG_PARAGRAPH)
  const end = line > 0 ? line : cutText(text, LONG_PARAGRAPH).length
  return { end, next: line > 0 ? end + 1 : end }
}

/**
 * Writes a growing text into an element, as one paragraph after the other. What comes later touches
 * only the last of them, however long the text has become.
 */
class PlainParagraphs {
  private finished = ''
  private last: HTMLElement | null = null

  constructor(private readonly place: HTMLElement) {}

  write(text: string): void {
    if (!text.startsWith(this.finished)) {
      this.finished = ''
      this.last = null
      this.place.replaceChildren()
    }
    let rest = text.slice(this.finished.length)
    for (;;) {
      const paragraph = endOfParagraph(rest)
      this.writeLast(paragraph ? rest.slice(0, paragraph.end) : rest)
      if (!paragraph) break
      this.last = null
      rest = rest.slice(paragraph.next)
    }
    this.finished = text.slice(0, text.length - rest.length)
  }

  private writeLast(text: string): void {
    if (!this.last) {
      this.last = document.createElement('p')
      this.boxWithRoom().append(this.last)
    }
    this.last.textContent = text
  }

  private boxWithRoom(): Element {
    const last = this.place.lastElementChild
    if (last && last.childElementCount < PARAGRAPHS_PER_BOX) return last
    const box = document.createElement('div')
    this.place.append(box)
    return box
  }
}
