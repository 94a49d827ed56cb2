import { expect, test } from 'vitest'
import { parseCalloutLine } from './callouts'
import { isInlineImageSource, parseWikilink, wikilinkTarget } from './wikilinks'

test.each([
  ['> [!NOTE]', { type: 'note', title: 'Note', fold: '' }],
  ['>[!Tip]- Later ', { type: 'tip', title: 'Later', fold: '-' }],
  ['> [!tip]+', { type: 'tip', title: 'Tip', fold: '+' }],
  ['> [!my_type]', { type: 'my_type', title: 'My_type', fold: '' }],
  ['> [!constructor]', { type: 'constructor', title: 'Constructor', fold: '' }],
  ['>  [!note]', null],
  ['> [!]', null],
  ['> [!two words]', null],
  ['[!note]', null],
])('the line %j begins the callout %j', (line, callout) => {
  expect(parseCalloutLine(line)).toEqual(callout)
})

test('reads the pieces of a wikilink', () => {
  expect(parseWikilink(' a # b # c | d | e')).toEqual({ note: 'a', heading: 'b', display: 'd' })
  expect(parseWikilink('#b|')).toEqual({ note: '', heading: 'b' })
  expect([wikilinkTarget('a#b|c'), wikilinkTarget('a#|c')]).toEqual(['a#b', 'a'])
  expect([isInlineImageSource('x/a.PNG'), isInlineImageSource('a.svg')]).toEqual([true, false])
})
