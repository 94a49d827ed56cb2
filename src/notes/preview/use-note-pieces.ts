import { useEffect, useMemo, useRef, useState } from 'react'
import { replaceOutsideCode } from '@/foundation/markdown/outside-code'
import { splitMarkdown } from '@/foundation/markdown/pieces'
import { toMarkdown } from '@/foundation/markdown/to-markdown'
import { headingLinksToMarkdown } from '@/foundation/markdown/wikilink-text'
import { hasVaultImageExtension } from '@/vault/files/vault-file-kind'
import { withoutByteOrderMark } from '@/vault/text/file-text'
import { parseFrontMatter } from '@/vault/text/front-matter'
import { cutIntoSections } from './note-sections'

const PICTURE = /(!\[[^\]\n]*\])\(([^()<>\n"]+)\)/g

/** Names of files have blanks, at which the address of a picture would end. */
const keepBlanksInPictures = (text: string) =>
  replaceOutsideCode(text, PICTURE, ([written, start = '', address = '']) => {
    const name = address.trim()
    if (!name.includes(' ') || !hasVaultImageExtension(name)) return written
    return `${start}(${name.replaceAll(' ', '%20')})`
  })

/** What a note has of its own, as markdown that any renderer reads. */
const noteToMarkdown = (text: string): string =>
  toMarkdown(keepBlanksInPictures(headingLinksToMarkdown(text)))

/** Without the lines at its top that are for programs. What can't be read as such is text. */
function bodyOf(content: string): string {
  if (!/^\uFEFF?\s*---/.test(content)) return withoutByteOrderMark(content)
  const { body, error } = parseFrontMatter(content)
  return error ? content : body
}

/** The parts of a note, of which only those are looked for that are shown. */
class Sections {
  private readonly found: string[] = []
  private readonly others: Iterator<string, void>

  constructor(text: string) {
    this.others = cutIntoSections(text)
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
  const sections = useMemo(() => new Sections(bodyOf(content)), [content])
  const [count, setCount] = useState(1)

  const shown = useMemo(() => {
    const parts = sections.first(count).map((section): [string, string[]] => {
      return [section, known.current.get(section) ?? splitMarkdown(noteToMarkdown(section))]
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
