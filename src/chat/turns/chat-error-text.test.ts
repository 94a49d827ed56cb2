import { expect, test } from 'vitest'
import { RATE_LIMIT_MESSAGE } from '@/api/model-errors/texts'
import type { Translate } from '@/foundation/i18n/translate'
import { chatErrorText } from './chat-error-text'

const keyOf: Translate = (key) => key

const CREDIT = 'Your monthly credit limit has been exceeded'

test.each([
  [CREDIT, undefined, 'chat.error.credit_budget_exceeded'],
  ['Oh', 'butler_quota_limit', 'chat.error.credit_budget_exceeded'],
  ['Oh', 'content_filtered', 'chat.error.content_filtered'],
  // The kind alone decides, but for a model that the account may not use.
  ['access to model denied', 'provider_http', 'chat.error.service_exception'],
  [RATE_LIMIT_MESSAGE, undefined, 'chat.error.model_provider_rate_limit'],
  ['Oh', 'model_provider_quota', 'chat.error.model_provider_quota'],
  ['Failed to fetch', 'network', 'Failed to fetch'],
])('%j of the kind %j reads %j', (text, kind, shown) => {
  expect(chatErrorText(keyOf, text, kind)).toBe(shown)
})
