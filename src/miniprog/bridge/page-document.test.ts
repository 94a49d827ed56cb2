/*
 * Fills the slots of a small page and then runs its script, to show that an awkward query reaches
 * the page unchanged. The query holds a replacement pattern, a closing tag, a comment start and
 * the names of two slots.
 */
import { expect, test } from 'vitest'
import { buildMiniprogSrcdoc, type MiniprogPageEnv } from './page-document'

const env: MiniprogPageEnv = {
  host: 'web',
  pkg: 'units',
  version: '1.0.0',
  page: 'convert',
  query: { text: '$& </SCRIPT> <!-- \\ %T% %S%' },
  tzOffsetMinutes: 60,
  theme: 'light',
  locale: 'en',
}
const slots = { token: '%T%', env: '%E%', theme: '%S%' }
const html = '<html class="%S% %S%"><script>use(%T%, %E%); again(%T%)</script>'

test('whatever a query holds arrives in the page as it is, and ends no script', () => {
  const source = buildMiniprogSrcdoc(
    { page: 'convert', updatedAt: '1', html, slots },
    'token-1',
    env,
  )
  expect(source).toContain('<html class="light light">')
  // The match is greedy up to the last closing tag, so an earlier one would land inside `script`
  // and fail the next check.
  const [, script = ''] = /<script>(.*)<\/script>$/s.exec(source) ?? []
  expect(script).not.toMatch(/<\/script|<!--/i)
  const received: unknown[] = []
  new Function('use', 'again', script)(
    (token: string, given: MiniprogPageEnv) => received.push(token, given.query.text),
    (token: string) => received.push(token),
  )
  expect(received).toEqual(['token-1', env.query.text, 'token-1'])
})
