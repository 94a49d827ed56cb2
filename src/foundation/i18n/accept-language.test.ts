import { expect, it, vi } from 'vitest'
import { withAcceptLanguage } from './accept-language'

const server = 'https://orbel.example/base'

function sentHeaders(input: RequestInfo | URL, options?: RequestInit, serverUrl = server) {
  const request = vi.fn<typeof fetch>(async () => new Response())
  void withAcceptLanguage(request, { serverUrl: () => serverUrl, locale: () => 'zh' })(
    input,
    options,
  )
  return new Request('https://any.example', request.mock.calls[0]![1]).headers
}

it.each<[string, RequestInfo | URL, RequestInit | undefined, string | undefined, string | null]>([
  ['our server', 'https://orbel.example/api', undefined, server, 'zh-CN,zh;q=0.9'],
  ['a URL object', new URL('https://orbel.example/api'), undefined, server, 'zh-CN,zh;q=0.9'],
  ['a request', new Request('https://orbel.example/api'), undefined, server, 'zh-CN,zh;q=0.9'],
  ['another port', 'https://orbel.example:8443/api', undefined, server, null],
  ['another site', 'https://elsewhere.example/api', undefined, server, null],
  ['a relative URL', '/api', undefined, server, null],
  ['no server', 'https://orbel.example/api', undefined, '', null],
  [
    'a language of its own',
    'https://orbel.example/api',
    { headers: { 'Accept-Language': 'fr' } },
    server,
    'fr',
  ],
])('tells the language to %s', (_name, input, options, serverUrl, expected) => {
  expect(sentHeaders(input, options, serverUrl).get('accept-language')).toBe(expected)
})

it('keeps the headers that the options, or else the request, carry', () => {
  const request = new Request(server, { headers: { 'X-From': 'request' } })
  expect(sentHeaders(request).get('X-From')).toBe('request')
  expect(sentHeaders(server, { headers: { 'X-From': 'options' } }).get('X-From')).toBe('options')
})
