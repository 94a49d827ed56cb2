import { useLayoutEffect, useRef } from 'react'
import { StreamedParagraphs } from './streamed-paragraphs'

/** A reply while it is being written. React need not look at its paragraphs, which may be many. */
export function StreamedText({ text }: { text: string }) {
  const box = useRef<HTMLDivElement>(null)
  const paragraphs = useRef<StreamedParagraphs>(null)

  useLayoutEffect(() => {
    if (!box.current) return
    paragraphs.current ??= new StreamedParagraphs(box.current)
    paragraphs.current.write(text)
  }, [text])

  return <div ref={box} className="m-streamed-text" />
}
