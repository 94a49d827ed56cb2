import { ALL_URL_SCHEMES } from '@/foundation/build-config'
import { isAppDeepLinkProtocol } from '../shares/share-links'
import { isValidMiniprogPackageName } from './package-names'

const MINIPROG_LINK_PATHS = ['miniprog', 'miniapp']
const QUESTION_MAX_CHARS = 500
/** Many of them would hide from the user what comes next. Some show nothing, but models read words in them. */
const BLANKS = /(?!\u200C|\u200D|\uFE0F)[\s\u2800\p{Default_Ignorable_Code_Point}]+/gu

/** Sent on the document; the shell opens the mini program. */
export const REQUEST_OPEN_MINIPROG_EVENT = 'orbel:request-open-miniprog'
/** Sent on the document; the shell opens the butler's chat with the question. */
export const ASK_BUTLER_EVENT = 'orbel:ask-butler'

function parseUrl(link: unknown): URL | null {
  if (typeof link !== 'string') return null
  try {
    return new URL(link.trim())
  } catch {
    return null
  }
}

/** The words of an app link: its first stands as the host when the link has "//". */
const wordsOf = (url: URL) => `${url.host}/${url.pathname}`.split('/').filter(Boolean)

function dashboardPackage(url: URL): string | null {
  const isDashboard = url.pathname.replace(/\/+$/, '') === '/dashboard'
  const tab = url.searchParams.get('tab') ?? ''
  return isDashboard && MINIPROG_LINK_PATHS.includes(tab) ? url.searchParams.get('app') : null
}

/** The package that a link opens: an app link or one of the web dashboard. */
export function parseMiniprogDeepLink(link: unknown): string | undefined {
  const url = parseUrl(link)
  if (!url) return undefined
  let name: string | null | undefined
  if (isAppDeepLinkProtocol(url.protocol)) {
    const [word = '', pkg, ...rest] = wordsOf(url)
    if (MINIPROG_LINK_PATHS.includes(word) && rest.length === 0) name = pkg
  } else if (url.protocol === 'https:' || url.protocol === 'http:') {
    name = dashboardPackage(url)
  }
  return isValidMiniprogPackageName(name) ? name : undefined
}

/** A link to the list of mini programs; those of both build flavours count. */
export function isMiniprogListLink(link: unknown): boolean {
  const url = parseUrl(link)
  if (!url || !ALL_URL_SCHEMES.includes(url.protocol.slice(0, -1))) return false
  const [word = '', ...rest] = wordsOf(url)
  return MINIPROG_LINK_PATHS.includes(word) && rest.length === 0
}

export function parseButlerAskLink(link: unknown): { question: string } | undefined {
  const url = parseUrl(link)
  if (!url || !isAppDeepLinkProtocol(url.protocol)) return undefined
  if (wordsOf(url).join('/') !== 'butler/ask') return undefined
  const question = url.searchParams.get('q')?.replace(BLANKS, ' ').trim() ?? ''
  return { question: question.slice(0, QUESTION_MAX_CHARS) }
}

export const requestOpenMiniprog = (pkg: string) =>
  document.dispatchEvent(new CustomEvent(REQUEST_OPEN_MINIPROG_EVENT, { detail: { pkg } }))

export const requestAskButler = (question: string) =>
  document.dispatchEvent(new CustomEvent(ASK_BUTLER_EVENT, { detail: { question } }))
