import { matchesOutsideCode, replaceOutsideCode } from '@/foundation/markdown/outside-code'
import { wikilinkTargetOf } from '@/foundation/markdown/wikilink-text'
import { picturesIn } from '@/foundation/markdown/written-pictures'
import { decoded } from '@/foundation/values/decoded'
import { noteSections, piecesOfSection } from './note-markdown'

/**
 * Notes load their pictures at once, and the address of one can carry words away. So what an agent
 * writes into the notes shows none from the web, unless the user knows its address.
 */

export interface KnownToUser {
  /** The note as it was, if there was one. */
  before?: string
  /** What the user has written in the chat. */
  messages?: readonly string[]
}

/** What an agent writes into a note, with links in place of pictures from the web. */
export function linkWebPictures(
  content: string,
  { before = '', messages = [] }: KnownToUser,
): string {
  const shown = new Set(webPicturesIn(before).map(({ address }) => encoded(address)))
  for (const [tag] of before.matchAll(HTML_PICTURE)) shown.add(encoded(htmlPicture(tag).address))
  const written = messages.map(encoded)
  const isKnown = (address: string) =>
    address.length < LONGEST_ADDRESS &&
    (shown.has(encoded(address)) || written.some((text) => holdsAddress(text, encoded(address))))

  let note = replaceOutsideCode(content, HTML_PICTURE, ([tag]) => {
    const { address, alt } = htmlPicture(tag)
    const host = webHostOf(address)
    return host && !isKnown(address) ? linkTo(address, alt || host) : tag
  })
  const areTooMany = (note.match(OPENING) ?? []).length > MOST_PICTURES
  // A picture may stand in the description of another one.
  for (let depth = 0; depth < DEEPEST && !areTooMany; depth++) {
    const unknown = webPicturesIn(note).filter(({ address }) => !isKnown(address))
    // The marks could change how a note is read, if somebody meant them to.
    const isClean = () => picturesToRead(note).every(({ address }) => isKnown(address))
    if (unknown.length === 0 && isClean()) return note
    note = withoutPictures(note, unknown)
  }
  return note.replace(/!+\[/g, '[')
}

const DEEPEST = 4
/** To look at each of more would hold up the server: they all become links. */
const MOST_PICTURES = 1000
const OPENING = /!\[/g
/** No user writes one that long; of such, the first part will do. */
const LONGEST_ADDRESS = 2000

/**
 * Makes "图" and "%E5%9B%BE" the same. Other letters stay as they are: a request shows which of them
 * were encoded, and so could tell more than the address.
 */
const encoded = (text: string): string =>
  text
    .trim()
    .replace(/\p{Surrogate}/gu, '\ufffd')
    .replace(/[^!-~]+/g, encodeURIComponent)

/** The whole of one: each beginning of an address could stand for something too. */
const holdsAddress = (text: string, address: string): boolean =>
  text
    .split(address)
    .slice(1)
    .some((rest) => !/^[\w/?&=#-]/.test(rest))

interface WebPicture {
  address: string
  /** Where its "![" stands in the note. */
  place: number
}

const HERE = 'http://here.invalid'

/** The host that a browser would ask for the picture; nothing where it would ask none. */
function webHostOf(address: string): string | undefined {
  const written = decoded(address).trim()
  if (!URL.canParse(written, HERE)) return undefined
  const { protocol, origin, host } = new URL(written, HERE)
  const isFromWeb = origin !== HERE || /^https?:/i.test(written)
  return /^https?:$/.test(protocol) && isFromWeb ? host : undefined
}

function webPicturesIn(note: string): WebPicture[] {
  if (!note.includes('![')) return []
  const marked = note.replaceAll('![', (opening, place) => `\ue000${place}\ue001${opening}`)
  const all = [...picturesToRead(marked), ...picturesToEdit(note)]
  return all.filter(({ address }) => webHostOf(address))
}

/** The mark before a "![" says where that stood before there were marks. */
const MARK = /\ue000(\d+)\ue001$/

/** Those from the web that the page to read draws. */
const picturesToRead = (note: string): WebPicture[] =>
  [...noteSections(note)]
    .flatMap(piecesOfSection)
    .filter((piece) => piece.includes('!['))
    .flatMap(picturesIn)
    .map(({ address, before }) => ({
      address: wikilinkTargetOf(address) ?? address,
      place: Number(MARK.exec(before)?.[1] ?? -1),
    }))
    .filter(({ address }) => webHostOf(address))

/** The editor goes by the line, and draws pictures also where the page shows their markdown. */
function* picturesToEdit(note: string): Generator<WebPicture> {
  let start = 0
  let isInCode = false
  let mayBeTable = false
  // A "\r" alone ends a line too.
  for (const line of note.replace(/\r(?!\n)/g, '\n').split('\n')) {
    if (line.startsWith('```')) isInCode = !isInCode
    // Rows of a single column need no bars.
    mayBeTable = line.includes('|') || (mayBeTable && /[^ \t\r]/.test(line))
    if (!isInCode && line.includes('![')) {
      for (const { place, address } of addressesIn(line, mayBeTable)) {
        yield { address, place: start + place }
      }
    }
    start += line.length + 1
  }
}

/** What each "![" of a line may show. */
function* addressesIn(line: string, mayBeTable: boolean): Generator<WebPicture> {
  const next = signFinder(line)
  // In cells of tables nothing counts as code.
  const openings = mayBeTable ? line.matchAll(OPENING) : matchesOutsideCode(line, OPENING)
  for (const { index: place } of openings) {
    const embedded = place + '![['.length
    const linked = next('](', place) + ']('.length
    const parts = [[linked, next(')', linked)]]
    if (line[embedded - 1] === '[') parts.push([embedded, next(']]', embedded)])
    for (const [from = 0, end = 0] of parts) {
      if (end > line.length) continue
      yield { place, address: line.slice(from, Math.min(end, from + LONGEST_ADDRESS)) }
    }
  }
}

/** Tells where a sign stands next. Asked for later and later places, it reads the line only once. */
function signFinder(line: string): (sign: string, from: number) => number {
  const found = new Map<string, number>()
  return (sign, from) => {
    let place = found.get(sign) ?? -1
    if (place < from) place = line.indexOf(sign, from)
    if (place < 0) place = Number.POSITIVE_INFINITY
    found.set(sign, place)
    return place
  }
}

/** Not drawn here, but by other programs. */
const HTML_PICTURE = /<img\b[^<>]*>/gi

function htmlPicture(tag: string): { address: string; alt: string } {
  const attribute = (name: string) => {
    const value = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s>]+))`, 'i').exec(tag)
    return value?.slice(1).find((text) => text !== undefined) ?? ''
  }
  const address = attribute('src') || (attribute('srcset').split(/[\s,]/)[0] ?? '')
  return { address, alt: attribute('alt') }
}

function linkTo(address: string, text: string): string {
  const written = address.replace(/[ ()]/g, (sign) => `%${sign.charCodeAt(0).toString(16)}`)
  return `[${text.replace(/[[\]]/g, '')}](${written})`
}

/** An embed; a picture that is itself a link; one without a description; any other. */
const PICTURE = /!\[\[([^[\]\n]+)\]\]|(?<=\[)!\[([^[\]\n]*)\]\([^()\n]*\)(?=\])|!\[\]|!\[/g

function withoutPictures(note: string, pictures: readonly WebPicture[]): string {
  const hosts = new Map(pictures.map(({ place, address }) => [place, webHostOf(address) ?? '']))
  return note.replace(PICTURE, (written, embedded, linked, place) => {
    const host = hosts.get(place)
    if (host === undefined) return written
    if (embedded !== undefined) return linkTo(embedded.replace(/\\?\|.*/, '').trim(), host)
    // A link within a link is none.
    if (linked !== undefined) return linked || host
    return written === '![]' ? `[${host}]` : '['
  })
}
