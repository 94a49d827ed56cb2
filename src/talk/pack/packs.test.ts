import { expect, test } from 'vitest'
import type { CloudJob } from '@/api/chat/cloud-chat-records'
import { parsePackComments } from './comments/comments'
import { metaNumber, readPackMeta, resolvePackLink, reviewPacksByPath } from './files'
import { buildPackTree, flattenPackItems } from './tree'

const filesAt = (...paths: string[]) => paths.map((path) => ({ path }))

test('puts files in reading order, with their captions, and leaves out what is hidden', () => {
  const files = filesAt(
    'P/10-end.png',
    'P/01-intro.md',
    'P/01-intro.png',
    'P/2-mid.png',
    'P/_notes.png',
    'P/_index.md',
    'P/_comments.md',
    'P/.hidden/x.png',
    'P2/other.png',
    'P/2024 plans/deep/2024.png',
    'P/2024 plans/deep/read me.MD',
  )
  const root = buildPackTree('P', files)

  expect(root.index?.path).toBe('P/_index.md')
  expect(root.comments?.path).toBe('P/_comments.md')
  expect(
    flattenPackItems(root).map(({ title, trail, caption }) => [...trail, title, caption?.path]),
  ).toEqual([
    ['intro', 'P/01-intro.md'],
    ['mid', undefined],
    ['end', undefined],
    ['plans', 'deep', '2024', undefined],
    ['plans', 'deep', 'read me', undefined],
  ])
})

test.each([
  ['./img/../cover.png', 'a/P/cover.png'],
  ['img//x.png', 'a/P/img/x.png'],
  ['../x.png', null],
  ['img/../../P/x.png', null],
  ['/etc/passwd', null],
  ['data:x', null],
  ['.', null],
  ['', null],
])('the link %j leads to %j', (link, path) => {
  expect(resolvePackLink('a/P', link)).toBe(path)
})

test('reads what the index says, in whatever form it is written', () => {
  const data = { spec: '2', kind: ' ArtBoard ', title: 2024, summary: '', cover: ['a'] }
  expect(readPackMeta(data)).toEqual({ spec: 2, kind: 'artboard', title: '2024' })
  expect([' ', true, 'x', 'Infinity', '1.5'].map(metaNumber)).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
    1.5,
  ])
})

test('reads the comments of a pack', () => {
  const { preamble, comments } = parsePackComments(
    '\ufeffIntro\r\n\r\n## 10:00 · Ann · shots/a.png\r\nDarker, please.\r\n### why\r\n\r\n## note  \n## t·a · x · y\nz',
  )
  expect(preamble).toBe('Intro')
  expect(comments).toEqual([
    { time: '10:00', author: 'Ann', file: 'shots/a.png', body: 'Darker, please.\n### why' },
    { time: 'note', author: '', body: '' },
    { time: 't', author: 'a', file: 'x · y', body: 'z' },
  ])
})

test('the first job that waits for a pack counts', () => {
  const job = (id: string, status: string, reviewPacks?: string[], summary?: string) =>
    ({ id, status, reviewPacks, summary }) as CloudJob
  const packs = reviewPacksByPath([
    job('done', 'done', ['/p']),
    job('first', 'review', ['/p', '/q'], ' Look '),
    job('second', 'review', ['/q', '/r'], ' '),
    job('none', 'review'),
  ])
  expect(Object.fromEntries(packs)).toEqual({
    '/p': { jobId: 'first', label: 'Look' },
    '/q': { jobId: 'first', label: 'Look' },
    '/r': { jobId: 'second' },
  })
})
