import { expect, it } from 'vitest'
import { isAppDeepLinkProtocol, parseShareForkLink } from './share-links'

const token = 'abc-DEF_12'

it.each([
  `orbel://share/${token}/fork`,
  `ORBEL://Share/${token}/Fork/?from=chat`,
  `orbel:///share/${token}/fork`,
  `orbel://open/share/${token}/fork`,
  ` https://server/s/${token}?fork=TRUE `,
  `http://server/base/S/${token}/?a=b&fork=1#top`,
  `https://server/s/abc%2DDEF_12?fork=1`,
])('reads the token of %s', (link) => {
  expect(parseShareForkLink(link)).toEqual({ token, raw: link.trim() })
})

it.each([
  '',
  'orbel://share/abcdefg/fork',
  `orbel://share/${token}`,
  `other://share/${token}/fork`,
  `https://server/s/${token}`,
  `https://server/s/${token}?fork=0`,
  `https://server/x/${token}?fork=1`,
  'https://server/s/abcd%2Fefgh?fork=1',
  'https://server/s/abcdefgh%?fork=1',
  'https://',
])('finds none in "%s"', (link) => {
  expect(parseShareForkLink(link)).toBeNull()
})

it("knows the app's own protocols", () => {
  expect(['Orbel:', 'orbel', 'https:'].map(isAppDeepLinkProtocol)).toEqual([true, false, false])
})
