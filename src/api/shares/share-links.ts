import { APP_URL_SCHEME, LEGACY_URL_SCHEME } from '@/foundation/build-config'

/** A link that asks to continue a shared conversation as a chat of one's own. */
export interface ShareForkLink {
  token: string
  raw: string
}

/** `protocol` ends in its colon, as in the parts of a URL. */
export function isAppDeepLinkProtocol(protocol: string): boolean {
  return [APP_URL_SCHEME, LEGACY_URL_SCHEME].some(
    (scheme) => protocol.toLowerCase() === `${scheme.toLowerCase()}:`,
  )
}

export function parseShareForkLink(text: string): ShareForkLink | null {
  const raw = text.trim()
  const token = readToken(tokenInAppLink(raw) ?? tokenInWebLink(raw))
  return token ? { token, raw } : null
}

/** For example "orbel://share/{token}/fork"; web views disagree on what its host is. */
function tokenInAppLink(link: string): string | undefined {
  const [, protocol = '', token] =
    link.match(/^([^/?#:]+:)\/*(?:[^/?#]+\/+)?share\/+([^/?#]+)\/+fork(?:[/?#]|$)/i) ?? []
  return isAppDeepLinkProtocol(protocol) ? token : undefined
}

/** For example "https://server/s/{token}?fork=1". */
function tokenInWebLink(link: string): string | undefined {
  const [, token, query] =
    link.match(/^https?:\/\/[^?#]*\/s\/([^/?#]+)\/?(?:\?([^#]*))?(?:#|$)/i) ?? []
  const fork = new URLSearchParams(query).get('fork') ?? ''
  return /^(1|true)$/i.test(fork) ? token : undefined
}

function readToken(encoded = ''): string | undefined {
  try {
    return decodeURIComponent(encoded.trim()).match(/^[\w-]{8,128}$/)?.[0]
  } catch {
    return undefined
  }
}
