import { withoutByteOrderMark } from '@/vault/text/file-text'
import { splitLines } from '@/vault/text/front-matter'

export interface PackComment {
  time: string
  author: string
  /** Relative to the pack's folder; absent when it is about the whole pack. */
  file?: string
  body: string
}

interface PackComments {
  /** What stands before the first comment. */
  preamble: string
  comments: PackComment[]
}

const HEADING = /^##\s+(\S.*)$/

/** Reads the comments file of a pack: a heading "## time · author · file" begins each comment. */
export function parsePackComments(file: string): PackComments {
  const sections: { heading: string; lines: string[] }[] = [{ heading: '', lines: [] }]
  for (const line of splitLines(withoutByteOrderMark(file))) {
    const heading = HEADING.exec(line.trimEnd())?.[1]
    if (heading) sections.push({ heading, lines: [] })
    else sections.at(-1)?.lines.push(line)
  }
  const [preamble = '', ...bodies] = sections.map(({ lines }) => lines.join('\n').trim())
  const comments = sections.slice(1).map(({ heading }, index) => {
    const [time = '', author = '', ...path] = heading.split(/\s*·\s*/)
    return {
      time,
      author,
      ...(path.length > 0 && { file: path.join(' · ') }),
      body: bodies[index] ?? '',
    }
  })
  return { preamble, comments }
}
