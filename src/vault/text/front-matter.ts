import { withoutByteOrderMark } from './file-text'

/**
 * The lines between "---" at the top of a note: a small part of YAML, of which nothing a person
 * writes by accident makes the note unreadable.
 */

type FrontMatterScalar = string | number | boolean | null
export type FrontMatterValue = FrontMatterScalar | FrontMatterScalar[]

export interface ParsedFrontMatter {
  data: Record<string, FrontMatterValue>
  /** The text after the front matter. */
  body: string
  error?: string
}

export const splitLines = (text: string): string[] => text.split(/\r?\n/)

export const endsFrontMatter = (line: string) => /^(---|\.\.\.)$/.test(line.trim())

export function parseFrontMatter(file: string): ParsedFrontMatter {
  const text = withoutByteOrderMark(file)
  const lines = splitLines(text)
  if (lines[0]?.trim() !== '---') return { data: {}, body: text }

  const end = lines.findIndex((line, index) => index > 0 && endsFrontMatter(line))
  if (end < 0) return { data: {}, body: text, error: 'front matter is not closed with ---' }

  const { data, unreadable } = parseFrontMatterBlock(lines.slice(1, end))
  const body = lines
    .slice(end + 1)
    .join('\n')
    .replace(/^\s*\n/, '')
  if (unreadable.length === 0) return { data, body }
  // Counted in the file, from 1, below the opening line.
  const numbers = unreadable.map((index) => index + 2).join(', ')
  return { data, body, error: `could not read front matter line(s) ${numbers}` }
}

const KEY_LINE = /^([\p{L}_][\p{L}\p{N}_.-]*)\s*:(?:\s+(.*))?$/u
const LIST_ITEM = /^\s*-\s+(\S.*)$/

/** The values, and the indexes of the lines that could not be read. */
function parseFrontMatterBlock(lines: string[]): {
  data: Record<string, FrontMatterValue>
  unreadable: number[]
} {
  // Without a prototype, any word can be a key.
  const data: Record<string, FrontMatterValue> = Object.create(null)
  const unreadable: number[] = []
  let next = 0

  const takeWhile = (belongs: (line: string) => boolean): string[] => {
    const start = next
    while (next < lines.length && belongs(lines[next] ?? '')) next++
    return lines.slice(start, next)
  }
  const readValue = (written: string): FrontMatterValue => {
    if (/^[|>][-+]?$/.test(written)) {
      const block = takeWhile((line) => /^\s/.test(line) || line.trim() === '')
      return readBlockScalar(block, written.startsWith('>'))
    }
    if (written.startsWith('[') && written.endsWith(']')) return readFlowList(written.slice(1, -1))
    if (written !== '' && !written.startsWith('#')) return parseFrontMatterScalar(written)
    const items = takeWhile((line) => LIST_ITEM.test(line))
    if (items.length === 0) return null
    return items.map((line) => parseFrontMatterScalar(LIST_ITEM.exec(line)?.[1] ?? ''))
  }

  while (next < lines.length) {
    const index = next++
    const line = lines[index] ?? ''
    if (line.trim() === '' || line.trimStart().startsWith('#')) continue
    const [, key, value = ''] = KEY_LINE.exec(line.trimEnd()) ?? []
    if (key) data[key] = readValue(value.trim())
    else unreadable.push(index)
  }
  return { data, unreadable }
}

function readBlockScalar(lines: string[], folded: boolean): string {
  const indents = lines.filter((line) => line.trim()).map((line) => line.search(/\S/))
  const indent = Math.min(...indents)
  const text = lines
    .map((line) => line.slice(indent))
    .join('\n')
    .trimEnd()
  if (!folded) return text
  return text
    .split(/\n{2,}/)
    .map((paragraph) => paragraph.replaceAll('\n', ' '))
    .join('\n')
}

/** Split at the commas that stand outside of quotes. */
function readFlowList(text: string): FrontMatterScalar[] {
  const pieces = text.match(/(?:"[^"]*"?|'[^']*'?|[^,"'])+/g) ?? []
  return pieces
    .map((piece) => piece.trim())
    .filter(Boolean)
    .map(parseFrontMatterScalar)
}

const ESCAPES: Record<string, string> = { n: '\n', t: '\t', '"': '"', '\\': '\\', '/': '/' }

function parseFrontMatterScalar(written: string): FrontMatterScalar {
  const text = written.trim()
  if (text.startsWith('"')) {
    return insideQuotes(text).replace(/\\(["\\/nt])/g, (_, code: string) => ESCAPES[code] ?? '')
  }
  if (text.startsWith("'")) return insideQuotes(text).replaceAll("''", "'")

  const value = text.replace(/\s+#.*$/, '')
  if (['', '~', 'null'].includes(value)) return null
  if (value === 'true' || value === 'false') return value === 'true'
  return /^-?\d+(\.\d+)?$/.test(value) ? Number(value) : value
}

/** Up to the last quote; everything when there is no second one. */
function insideQuotes(text: string): string {
  const end = text.lastIndexOf(text.charAt(0))
  return end > 0 ? text.slice(1, end) : text.slice(1)
}
