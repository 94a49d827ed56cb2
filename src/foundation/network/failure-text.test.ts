import { expect, test } from 'vitest'
import { translate } from '../i18n/translate'
import type { TextKey } from '../strings'
import { failureText } from './failure-text'

const t = (key: TextKey) => translate('en', key)

test.each<[string, string]>([
  ['Failed to fetch', t('network.offline_banner')],
  ['HTTP 503', t('chat.network_error.body')],
  ['HTTP 429', t('network.refused.429')],
  ['This name is taken', 'This name is taken'],
])('"%s" reads "%s", however often it is put into words', (reason, text) => {
  expect(failureText(t, reason)).toBe(text)
  expect(failureText(t, failureText(t, reason))).toBe(text)
})
