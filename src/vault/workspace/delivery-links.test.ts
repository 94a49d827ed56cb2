import { expect, it } from 'vitest'
import {
  deliveryTargetKey,
  findDeliveryLinks,
  findMentionedWorkspacePaths,
  formatDeliveryLink,
  isDeliveryHref,
  parseDeliveryTarget,
  replaceChatArtifactRefs,
  replaceDeliveryLinks,
} from './delivery-links'

const SESSION = '11111111-2222-3333-4444-555555555555'
const ARTIFACT = 'aaaaaaaa-bbbb-cccc-dddd-eeeeeeeeeeee'
const REF = `orbel://private/v1/chat/${SESSION}/artifacts/${ARTIFACT}`

it.each([
  ['ARTIFACT:notes%20today.md', 'path:/workspace/notes today.md'],
  ['artifact:///workspace/report.md', 'path:/workspace/report.md'],
  [' /workspace/a%2.md ', 'path:/workspace/a%2.md'],
  [REF, `ref:${REF}`],
])('%s names a delivered file', (href, key) => {
  const target = parseDeliveryTarget(href)
  expect(target && deliveryTargetKey(target)).toBe(key)
})

it.each([
  'artifact:',
  '/workspace/',
  '/workspace/../x',
  'https://example.com/workspace/a',
  REF.slice(0, -1),
  undefined,
])('%s names none', (href) => {
  expect(isDeliveryHref(href)).toBe(false)
})

it('writes links that it reads again', () => {
  const link = formatDeliveryLink('/workspace/out (final) 终.png', { image: true })
  expect(link).toBe('![out (final) 终.png](artifact:/workspace/out%20%28final%29%20%E7%BB%88.png)')
  expect(findDeliveryLinks(link)[0]?.target).toEqual({
    kind: 'path',
    path: '/workspace/out (final) 终.png',
  })
  expect(formatDeliveryLink('/workspace/a', { label: '[a]' })).toBe('[_a_](artifact:/workspace/a)')
})

it('finds the delivery links of a text and leaves the others alone', () => {
  const text = [
    'See [the plan](<artifact:my plan.md> "Plan"), ![chart]( /workspace/chart.png )',
    `[old](${REF}) [site](https://example.com) [root](/workspace/)`,
  ].join('\n')
  expect(findDeliveryLinks(text).map(({ label, isImage }) => [label, isImage])).toEqual([
    ['the plan', false],
    ['chart', true],
    ['old', false],
  ])
  expect(replaceDeliveryLinks(text, ({ label }) => label.toUpperCase())).toBe(
    'See THE PLAN, CHART\nOLD [site](https://example.com) [root](/workspace/)',
  )
})

it('finds paths written into a sentence', () => {
  const text =
    'I saved `/workspace/a.md`, /workspace/report.md. 见/workspace/笔记.md。 Again /workspace/a.md; not /workspace/.orbel/snapshots/x.'
  expect(findMentionedWorkspacePaths(text)).toEqual([
    '/workspace/a.md',
    '/workspace/report.md',
    '/workspace/笔记.md',
  ])
})

it('turns the refs of known artifacts into links to their paths', () => {
  const paths = new Map([[ARTIFACT, '/workspace/a b.md']])
  const unknown = REF.replace(ARTIFACT, SESSION)
  expect(replaceChatArtifactRefs(`[a](${REF}) ${unknown}`, paths)).toBe(
    `[a](artifact:/workspace/a%20b.md) ${unknown}`,
  )
})
