import { useEffect, useMemo, useRef, useState } from 'react'
import { noteSections, piecesOfSection } from '@/vault/text/note-markdown'

/** The parts of a note, of which only those are looked for that are shown. */
class Sections {
  private readonly found: string[] = []
  private readonly others: Iterator<string, void>

  constructor(content: string) {
    this.others = noteSections(content)
  }

  first(count: number): string[] {
    while (this.found.length < count) {
      const { value } = this.others.next()
      if (value === undefined) break
      this.found.push(value)
    }
    return this.found.slice(0, count)
  }
}

/**
 * A note as pieces of markdown: the first screen at once, however long it is, the others while the
 * user reads. When the note changes, those that are the same stay.
 */
export function useNotePieces(content: string): { pieces: string[]; isWhole: boolean } {
  const known = useRef(new Map<string, string[]>())
  const sections = useMemo(() => new Sections(content), [content])
  const [count, setCount] = useState(1)

  const shown = useMemo(() => {
    const parts = sections.first(count).map((section): [string, string[]] => {
      return [section, known.current.get(section) ?? piecesOfSection(section)]
    })
    known.current = new Map(parts)
    return { pieces: parts.flatMap(([, pieces]) => pieces), isWhole: parts.length < count }
  }, [sections, count])

  useEffect(() => {
    if (shown.isWhole) return
    // After the browser has painted what there is.
    const frame = requestAnimationFrame(() => setTimeout(() => setCount(count + 1)))
    return () => cancelAnimationFrame(frame)
  }, [count, shown.isWhole])
  return shown
}
