import type { Locale } from './locale'

function acceptLanguageFor(locale: Locale): string {
  return locale === 'zh' ? 'zh-CN,zh;q=0.9' : 'en'
}

interface AcceptLanguageOptions {
  serverUrl: () => string
  locale: () => Locale
}

/** A fetch that tells our own server, and no other, which language the user reads. */
export function withAcceptLanguage(
  request: typeof fetch,
  { serverUrl, locale }: AcceptLanguageOptions,
): typeof fetch {
  return (input, options) => {
    const serverOrigin = originOf(serverUrl())
    if (!serverOrigin || originOf(urlOf(input)) !== serverOrigin) return request(input, options)

    const headers = new Headers(
      options?.headers ?? (input instanceof Request ? input.headers : undefined),
    )
    if (headers.has('accept-language')) return request(input, options)
    headers.set('accept-language', acceptLanguageFor(locale()))
    return request(input, { ...options, headers })
  }
}

function urlOf(input: RequestInfo | URL): string {
  return input instanceof Request ? input.url : String(input)
}

function originOf(url: string): string | null {
  try {
    return new URL(url).origin
  } catch {
    return null // Empty or relative.
  }
}
