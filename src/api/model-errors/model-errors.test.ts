import { describe, expect, it } from 'vitest'
import {
  classifyModelError,
  isContentFilteredError,
  isCreditBudgetError,
  isFirstUserTurn,
  isProviderQuotaError,
} from './kinds'
import { modelStreamErrorMessage, turnFailureMessage } from './messages'

const CREDIT_TEXT = 'Your monthly credit limit has been exceeded.'
const QUOTA_TEXT = expect.stringContaining('upstream provider capacity/quota')

describe('telling why a model call failed', () => {
  it.each([
    ['credit_budget_exceeded', 'x', 429, { errorCode: 'CREDIT_BUDGET_EXCEEDED' }],
    ['credit_budget_exceeded', 'Insufficient balance', 402],
    ['credit_budget_exceeded', '本月 credit 已超限'],
    ['credit_budget_exceeded', 'The cloud butler turn limit was reached'],
    ['credit_budget_exceeded', 'x', 429, { errorCode: 'CREDIT_BUDGET_EXCEEDED', suggest: 'retry' }],
    ['content_filtered', 'x', 400, { errorCode: 'content_filtered' }],
    ['content_filtered', 'Output may contain inappropriate content'],
    ['provider_http', 'Access to model denied', 403],
    ['model_provider_quota', '{"error":{"suggest":"switch_model"}}', 429],
    ['model_provider_quota', 'Weekly provider quota used up', 429],
    ['model_provider_rate_limit', 'x', 429, { bodyText: '{"suggest":"retry"}' }],
    ['context_length_exceeded', 'The context window was exceeded', 400],
    ['context_length_exceeded', '上下文过长'],
    ['provider_http', 'max_output tokens is too large', 400],
    ['provider_http', '', 500],
    ['aborted', 'The operation was aborted'],
    ['network', 'Failed to fetch'],
    ['unknown', 'Something else'],
    ['unknown', undefined],
  ] as const)('%s: %j %s %j', (kind, text, status?: number, context?: object) => {
    expect(classifyModelError(text, status, context)).toBe(kind)
  })

  it('compares the credit code exactly, the moderation code in any case', () => {
    expect(isCreditBudgetError(undefined, 'x', { errorCode: 'credit_budget_exceeded' })).toBe(false)
    expect(isContentFilteredError('x', { errorCode: 'content_filtered' })).toBe(true)
  })

  it('does not take spent credit for the quota of the provider', () => {
    expect(isProviderQuotaError(undefined, 'weekly quota of the vendor')).toBe(true)
    expect(isProviderQuotaError(undefined, 'weekly quota of the vendor, credit')).toBe(false)
  })
})

describe('telling the user of a failed turn', () => {
  const tooLong = '{"error":{"message":"prompt is too long: 9 tokens"}}'
  it.each([
    ['The model stream stopped unexpectedly.', undefined, {}],
    ['Quiet words', '{"error":{"message":" Quiet words "}}', {}],
    ['as it came', ' as it came ', {}],
    [CREDIT_TEXT, 'x', { errorCode: 'butler_quota_limit' }],
    [CREDIT_TEXT, 'Request failed with 402: insufficient funds', {}],
    [QUOTA_TEXT, 'vendor_rate_limit', {}],
    ['Try B', undefined, { bodyText: '{"code":"MODEL_PROVIDER_QUOTA","message":"Try B"}' }],
    [
      expect.stringContaining('上下文不足'),
      undefined,
      { bodyText: tooLong, isFirstUserTurn: true },
    ],
    [`Model request failed (400): ${tooLong}`, undefined, { httpStatus: 400, bodyText: tooLong }],
    ['Bad model', undefined, { httpStatus: 400, bodyText: '{"error":"Bad model"}' }],
    ['Model request failed (502): Bad Gateway', '', { httpStatus: 502, statusText: 'Bad Gateway' }],
    ['Model request failed (500): provider error', '', { httpStatus: 500 }],
  ])('%s', (message, text, context) => {
    expect(turnFailureMessage(text, context)).toEqual(message)
  })

  it('has nothing to add to an error of its own words', () => {
    expect(modelStreamErrorMessage('Something else')).toBeNull()
    expect(modelStreamErrorMessage()).toBeNull()
  })
})

it('knows the first turn of a conversation', () => {
  const [user, assistant] = [{ role: 'user' }, { role: 'assistant' }]
  expect(isFirstUserTurn([user, assistant])).toBe(true)
  expect(isFirstUserTurn([user, assistant, user])).toBe(false)
})
