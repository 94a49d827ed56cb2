import { useEffect, useMemo, useRef, useState } from 'react'
import { splitMarkdown } from '@/foundation/markdown/markdown-pieces'
import { parseFrontMatter } from '@/vault/text/front-matter'
import { noteToMarkdown } from './note-markdown'
import { cutIntoSections } from './note-sections'

/** Without the lines at its top that are for programs. What can't be read as such is text. */
function bodyOf(content: string): string {
  const { body, error } = parseFrontMatter(content)
  return error ? content : body
}

/**
 * A note as pieces of markdown: the first screen at once, however long it is, the others while the
 * user reads. When the note changes, those that are the same stay.
 */
export function useNotePieces(content: string): { pieces: string[]; isWhole: boolean } {
  const known = useRef(new Map<string, string[]>())
  const sections = useMemo(() => cutIntoSections(bodyOf(content)), [content])
  const [count, setCount] = useState(1)
  const isWhole = count >= sections.length

  useEffect(() => {
    if (isWhole) return
    // After the browser has painted what there is.
    const frame = requestAnimationFrame(() => setTimeout(() => setCount(count + 1)))
    return () => cancelAnimationFrame(frame)
  }, [count, isWhole])

  const pieces = useMemo(() => {
    const shown = sections.slice(0, count).map((section): [string, string[]] => {
      return [section, known.current.get(section) ?? splitMarkdown(noteToMarkdown(section))]
    })
    known.current = new Map(shown)
    return shown.flatMap(([, sectionPieces]) => sectionPieces)
  }, [sections, count])
  return { pieces, isWhole }
}
