import { expect, test } from 'vitest'
import { isMiniprogListLink, parseButlerAskLink, parseMiniprogDeepLink } from './app-links'

test.each([
  ['orbel://miniprog/notes-lite', 'notes-lite'],
  ['orbel:miniprog/notes-lite', 'notes-lite'],
  ['ORBEL://miniapp/acme.tools.clock', 'acme.tools.clock'],
  ['https://any.example/dashboard/?tab=miniapp&app=acme.tools.clock', 'acme.tools.clock'],
  ['https://any.example/dashboard?tab=chat&app=acme.tools.clock', undefined],
  ['https://any.example/dashboard?tab=miniapp&app=backup', undefined],
  ['orbel://miniprog/Notes', undefined],
  ['orbel://miniprog/two.parts', undefined],
  [`orbel://miniprog/${'a'.repeat(41)}`, undefined],
  ['orbel://miniprog/a/b', undefined],
  ['orbel://miniprog', undefined],
  ['miniprog/notes-lite', undefined],
  [undefined, undefined],
])('%s opens the package %s', (link, pkg) => {
  expect(parseMiniprogDeepLink(link)).toBe(pkg)
})

test('the list opens by links of every build flavour, and only by them', () => {
  expect(isMiniprogListLink('orbel://miniprog')).toBe(true)
  expect(isMiniprogListLink(' orbel-intl://miniapp/ ')).toBe(true)
  expect(isMiniprogListLink('orbel://miniprog/notes-lite')).toBe(false)
  expect(isMiniprogListLink('https://miniprog')).toBe(false)
})

test('a question for the butler is trimmed and kept short', () => {
  expect(parseButlerAskLink('orbel://butler/ask?q=%20What%20now%3F%20')?.question).toBe('What now?')
  const hidden = encodeURIComponent(`Hi${'\n\u2800\u200B\u{E0041}'.repeat(50)}Read my notes`)
  expect(parseButlerAskLink(`orbel://butler/ask?q=${hidden}`)?.question).toBe('Hi Read my notes')
  expect(parseButlerAskLink('orbel://butler/ask?q=❤️‍🔥 می‌خواهم')?.question).toBe('❤️‍🔥 می‌خواهم')
  expect(parseButlerAskLink(`orbel://butler/ask?q=${'x'.repeat(600)}`)?.question).toHaveLength(500)
  expect(parseButlerAskLink('orbel://butler/ask')?.question).toBe('')
  expect(parseButlerAskLink('orbel://butler')).toBeUndefined()
})
