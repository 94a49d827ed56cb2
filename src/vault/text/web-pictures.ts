import { matchesOutsideCode, replaceOutsideCode } from '@/foundation/markdown/outside-code'
import { decoded } from '@/foundation/values/decoded'
import { settleImageNames } from '../files/image-embeds'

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

/** What can neither begin nor end anything else in a note. */
const SIGN = String.raw`[^\x00-\x1f\x7f[\]()<>"$|\\\x60]`
const WORDS = String.raw`${SIGN}*(?:(?:["()>|]|\\[|_*])${SIGN}*)*`
/** Round brackets stand in pairs. What ends with one, or with a quote, could have a title there. */
const ADDRESS = String.raw`${SIGN}*(?:\(${SIGN}*\)${SIGN}*)*(?<!['")])`
const LINKED = String.raw`(${WORDS})\]\(<?(${ADDRESS})>? ?("${SIGN}*")?\)`
const EMBEDDED = String.raw`\[(${WORDS})\]\](?![([])`

/** Each "![", and all of the picture where that is written plainly. */
const PICTURE = new RegExp(String.raw`(?<!!)(!+)\[(?:${LINKED}|${EMBEDDED}|(${WORDS}\]))?`, 'g')

/**
 * What an agent writes into a note, with links in place of pictures from the web. Where a "![" shows a
 * picture, and which, depends on the whole note and on who draws it. So each is taken apart, in code
 * too, unless it is written so plainly that it can show only what it names, or nothing.
 */
export function linkWebPictures(
  content: string,
  { before = '', messages = [] }: KnownToUser,
): string {
  const shown = Array.from(
    settleImageNames(before).matchAll(PICTURE),
    ([, , , address = '', title = '', embedded = '']) =>
      encoded(inBrackets(address) + title + embedded),
  )
  const isKnown = knownAddresses(new Set(shown), messages)
  const note = linkHtmlPictures(settleImageNames(content), before, isKnown)

  const hasLabels = note.includes(']:')
  return note.replace(/[^\r\n]+/g, (line) => {
    const lastAddress = line.lastIndexOf('](')
    return line.replace(
      PICTURE,
      (written, marks, text, address, title = '', embedded, words, place) => {
        if (embedded) return isKnown(embedded) ? written : linkTo(embedded.replace(/\\?\|.*/, ''))
        if (address === undefined) {
          // Code has such brackets too: "vec![1, 2]". Elsewhere a blank does it no harm.
          const isAlone = words && !hasLabels && place > lastAddress
          return isAlone ? written : written.replace('[', ' [')
        }
        const source = inBrackets(address)
        const link = `[${text}](${source}${title && ` ${title}`})`
        if (isKnown(address.trim() + title, source + title)) return marks + link
        // A link within a link is none.
        const isLinked = line[place - 1] === '[' && line[place + written.length] === ']'
        if (isLinked) return text || hostOf(address)
        return text ? link : linkTo(address)
      },
    )
  })
}

type IsKnown = (address: string, source?: string) => boolean

/**
 * Knows what leads to nobody, was shown before, or stands in a message of the user. The source is the
 * address as the note will have it.
 */
function knownAddresses(shown: ReadonlySet<string>, messages: readonly string[]): IsKnown {
  const sent = messages
    .map(encoded)
    .flatMap((text) => Array.from(text.matchAll(/https?:/gi), ({ index }) => ({ text, index })))
  return (address, source = address) => {
    if (!hostOf(address) || shown.has(encoded(source))) return true
    const wanted = encoded(address)
    return sent.some(
      ({ text, index }) =>
        text.startsWith(wanted, index) &&
        // The whole of it: each beginning of an address could stand for something too.
        !/^[\w/?&=#-]/.test(text.charAt(index + wanted.length)),
    )
  }
}

/**
 * Makes "图" and "%E5%9B%BE" the same. Other letters stay as they are: a request shows which of them
 * were encoded, and so could tell more than the address.
 */
const encoded = (text: string): string =>
  text.replace(/\p{Surrogate}/gu, '\ufffd').replace(/[^!-~]+/g, encodeURIComponent)

/** Not "http:": on such a base, "http:a" would be a path and not the host "a". */
const HERE = 'ftp://here.invalid'

/** Whom a browser would ask for the picture; nothing where the vault or the address itself holds it. */
function hostOf(address: string): string {
  const plain = decoded(address).trim()
  // Whoever draws the note may read more out of these.
  if (/&[#\w]+;/.test(plain) || !URL.canParse(plain, HERE)) return plain
  const { host, origin } = new URL(plain, HERE)
  return origin === HERE ? '' : host
}

/** Not drawn here, but by other programs. */
const HTML_PICTURE = /<img\b[^<>]*>/gi

function linkHtmlPictures(content: string, before: string, isKnown: IsKnown): string {
  const shown = new Set(
    Array.from(matchesOutsideCode(before, HTML_PICTURE), ([tag]) => sourceOf(tag)),
  )
  return replaceOutsideCode(content, HTML_PICTURE, ([tag]) => {
    const address = sourceOf(tag)
    return shown.has(address) || isKnown(address) ? tag : linkTo(address, attributeOf(tag, 'alt'))
  })
}

const sourceOf = (tag: string): string =>
  attributeOf(tag, 'src') || (attributeOf(tag, 'srcset').split(/[\s,]/)[0] ?? '')

function attributeOf(tag: string, name: string): string {
  const value = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s>]+))`, 'i').exec(tag)
  return value?.slice(1).find((text) => text !== undefined) ?? ''
}

const linkTo = (address: string, text = ''): string =>
  `[${text.replace(/[[\]]/g, '') || hostOf(address)}](${inBrackets(address)})`

/**
 * At a blank an address would end, and the words before it could be the label of another one. Beside
 * what is encoded, a "%" of its own would keep all of it from being read.
 */
const inBrackets = (address: string): string =>
  address.trim().replace(/[ ()]|%(?![\da-f]{2})/gi, (sign) => `%${sign.charCodeAt(0).toString(16)}`)
