import { useLayoutEffect, useRef } from 'react'
import { PlainParagraphs } from './plain-paragraphs'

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
