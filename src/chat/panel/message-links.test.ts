import { expect, test } from 'vitest'
import type { ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import { collectMessageLinks, groupMessageLinks } from './message-links'

const reply = (content: string, tools: Partial<ToolExecution>[] = []) =>
  ({ role: 'assistant', content, toolExecutions: tools }) as ChatMessage

const search = (toolName: string, result: unknown) => ({
  toolName,
  result: typeof result === 'string' ? result : JSON.stringify(result),
})

test('lists what a reply cites, each address once with its first label', () => {
  const message = reply(
    '<think>https://thought.example</think>See [the site](https://a.example/x). https://a.example/x, ' +
      '[](https://b.example) 以及 https://c.example/y，谢谢（https://d.example） ' +
      '[E](https://e.example/e_(e)), **https://f.example/f_(f)** (https://g.example). ' +
      '<svg xmlns="http://www.w3.org/2000/svg">',
    [
      search('web.search', { results: [{ url: 'https://a.example/x', title: 'Again' }] }),
      search('file_read', 'https://no.example'),
    ],
  )
  expect(collectMessageLinks(message)).toEqual([
    { label: 'the site', url: 'https://a.example/x' },
    { label: 'https://b.example', url: 'https://b.example' },
    { label: 'E', url: 'https://e.example/e_(e)' },
    { label: 'c.example', url: 'https://c.example/y' },
    { label: 'd.example', url: 'https://d.example' },
    { label: 'f.example', url: 'https://f.example/f_(f)' },
    { label: 'g.example', url: 'https://g.example' },
  ])
})

test.each([
  ['a list', [{ link: 'https://a.example', name: ' A ' }, { url: 'ftp://x' }, null]],
  ['results', { results: [{ displayUrl: 'https://a.example', title: 'A' }] }],
  ['pages', { webPages: { value: [{ url: 'https://a.example', title: 'A' }] } }],
])('reads search results given as %s', (_form, result) => {
  expect(collectMessageLinks(reply('', [search('search', result)]))).toEqual([
    { label: 'A', url: 'https://a.example' },
  ])
})

test('groups links by the search that found them', () => {
  const tools = [search('brave_search', ''), search('bocha.web', 'At https://b.example\\nmore')]
  const groups = groupMessageLinks([
    reply('https://a.example'),
    reply('https://c.example', tools),
    reply('https://c.example', tools),
    { ...reply('https://mine.example'), role: 'user' },
  ])
  expect(groups.map(({ category, items }) => [category, ...items.map(({ url }) => url)])).toEqual([
    ['bocha', 'https://c.example', 'https://b.example'],
    ['links', 'https://a.example'],
  ])
})
