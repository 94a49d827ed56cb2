import { expect, it } from 'vitest'
import type { TextKey } from '../strings'
import type { TextVariables } from './fill-placeholders'
import type { Locale } from './locale'
import { isTextKey, translate } from './translate'

it.each<[Locale, string, TextVariables | undefined, string]>([
  ['en', 'chat.message_count', { count: 3 }, '3 messages'],
  ['zh', 'chat.message_count', { count: 3 }, '3 条消息'],
  ['en', 'chat.message_count', { count: 1 }, '1 message'],
  ['zh', 'chat.message_count', { count: 1 }, '1 条消息'],
  ['en', 'chat.message_count', undefined, '{count} messages'],
  [
    'zh',
    'vault.builtin_root_forbidden',
    { name: 'Inbox' },
    '「Inbox」是系统内置目录名，不能作为文件创建或重命名到该路径；请写到其下，例如 Inbox/笔记.md。',
  ],
  ['en', 'mobile.greeting.morning', { name: '$& and $1' }, 'Good morning, $& and $1'],
  [
    'en',
    'chat.tools.summary_failed',
    { count: '{failed}', failed: 0, unknown: 1 },
    'Used 0 tools (0 failed)',
  ],
  ['zh', 'no.such.text', undefined, 'no.such.text'],
])('translates into %s: %s with %o', (locale, key, variables, expected) => {
  expect(translate(locale, key as TextKey, variables)).toBe(expected)
})

it('keeps the lines of a text that has several', () => {
  expect(translate('en', 'pack.review_note', { path: 'p', comments: 'a\nb' })).toMatch(/\n\na\nb$/)
})

it('knows which keys formed from data have a text', () => {
  expect(['cloud_jobs.stop.wall', 'cloud_jobs.stop.flood', 'toString'].map(isTextKey)).toEqual([
    true,
    false,
    false,
  ])
})
