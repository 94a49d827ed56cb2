import { spanEndFinder } from '@/foundation/markdown/span-end'

/**
 * Whoever writes of thoughts, tools and markers writes their tags as code. There they are text.
 * A code block begins and ends with a line of its own; a code span stays within its line.
 */

const FENCE = /^\s*(`{3,}|~{3,})/

interface Found {
  index: number
  /** All that the pattern matched. */
  tag: string
  isInBlock: boolean
}

/**
 * Cuts out what begins with a tag outside of code spans. `endOf` says where it ends; nothing where
 * it is to stay.
 */
export function cutOutsideCode(
  text: string,
  tags: string,
  endOf: (found: Found) => number | undefined,
): { rest: string; cut: string[] } {
  const marks = new RegExp(`${tags}|(\`+|~{3,})|\\n`, 'gi')
  const tagAfter = endsOf(text, tags)
  const spanEnd = spanEndFinder(text, '\\n')
  const cut: string[] = []
  let rest = ''
  let from = 0
  let lineFrom = 0
  /** Looked for once a line: it may begin with thousands of blanks. */
  let firstWord = -1
  let fence = ''
  // Code matters only as long as a tag may follow: most of a long reply need not be looked at.
  let isTagAhead = tagAfter(0) !== undefined
  while (isTagAhead) {
    const match = marks.exec(text)
    if (!match) break
    const { index } = match
    // A tag may bring its own fence; in a block, that is the end of the block.
    const [tag, code = fence && /^(`+)\s/.exec(tag)?.[1]] = match
    if (tag === '\n') {
      lineFrom = marks.lastIndex
      continue
    }
    if (firstWord < lineFrom) firstWord = lineFrom + text.slice(lineFrom).search(/\S/)
    const beginsLine = index <= firstWord
    if (code) {
      marks.lastIndex = index + code.length
      if (beginsLine && (fence || code.length >= 3)) fence = nextFence(fence, code)
      else if (!fence && code.startsWith('`')) {
        marks.lastIndex = spanEnd(marks.lastIndex, code.length) ?? marks.lastIndex
      }
      continue
    }
    const end = endOf({ index, tag, isInBlock: fence !== '' })
    if (end !== undefined) {
      rest += text.slice(from, index)
      cut.push(text.slice(index, end))
      from = marks.lastIndex = end
      if (beginsLine) lineFrom = end
    } else if (tag.startsWith('```')) fence = '```'
    isTagAhead = tagAfter(marks.lastIndex) !== undefined
  }
  return { rest: rest + text.slice(from), cut }
}

/** Finds where the next match after a place ends; nothing when there is none. */
export function endsOf(text: string, pattern: string): (from: number) => number | undefined {
  const search = new RegExp(pattern, 'gi')
  let hasMore = true
  return (from) => {
    if (!hasMore) return undefined
    search.lastIndex = from
    hasMore = search.test(text)
    return hasMore ? search.lastIndex : undefined
  }
}

/** The fence that holds after a line that begins with such marks. */
function nextFence(fence: string, marks: string): string {
  if (!fence) return marks
  return marks[0] === fence[0] && marks.length >= fence.length ? '' : fence
}

/** Follows a text while it is written, and tells whether it stands in code. */
export class CodeTrail {
  /** What the present line holds so far. */
  private line: string
  /** What the lines before left open. */
  private fence: string

  constructor(line = '', fence = '') {
    this.line = line
    this.fence = fence
  }

  add(text: string): void {
    const [end = '', ...lines] = text.split('\n')
    this.line += end
    for (const line of lines) {
      this.fence = this.fenceNow
      this.line = line
    }
  }

  /** As it will be after this text. */
  with(text: string): CodeTrail {
    const next = new CodeTrail(this.line, this.fence)
    next.add(text)
    return next
  }

  get isInCode(): boolean {
    return this.isInBlock || this.isInSpan
  }

  get isInBlock(): boolean {
    return this.fenceNow !== ''
  }

  get isInSpan(): boolean {
    if (this.isInBlock || FENCE.test(this.line)) return false
    let open = ''
    for (const [marks] of this.line.matchAll(/`+/g)) {
      if (!open) open = marks
      else if (open === marks) open = ''
    }
    return open !== ''
  }

  private get fenceNow(): string {
    const marks = FENCE.exec(this.line)?.[1]
    return marks ? nextFence(this.fence, marks) : this.fence
  }
}
