import { expect, test } from 'vitest'
import { translate } from '../i18n/translate'
import type { TextKey } from '../strings'
import { failureText, ReadableError } from './failure-text'

const t = (key: TextKey) => translate('en', key)

test.each<[string, string]>([
  ['Failed to fetch', t('network.offline_banner')],
  ['HTTP 503', t('chat.network_error.body')],
  ['HTTP 429', t('network.refused.429')],
  ['This name is taken', 'This name is taken'],
])('"%s" reads "%s", also where it was put into words earlier', (reason, text) => {
  expect(failureText(t, reason)).toBe(text)
  expect(failureText(t, new ReadableError(failureText(t, reason)))).toBe(text)
})
