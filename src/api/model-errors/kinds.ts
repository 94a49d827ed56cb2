import { gatherModelErrorFacts, type ModelErrorContext, type ModelErrorFacts } from './facts'
import { CONTENT_FILTERED_MESSAGE, PROVIDER_QUOTA_MESSAGE, RATE_LIMIT_MESSAGE } from './texts'

/** Why a reply failed; kept with the message, so that screens can offer the right way out. */
export type ModelErrorKind =
  | 'content_filtered'
  | 'credit_budget_exceeded'
  | 'provider_http'
  | 'model_provider_quota'
  | 'model_provider_rate_limit'
  | 'context_length_exceeded'
  | 'aborted'
  | 'network'
  | 'unknown'

export function classifyModelError(
  text = '',
  status?: number,
  context?: ModelErrorContext,
): ModelErrorKind {
  const facts = gatherModelErrorFacts(status, text, context)
  if (isContentFiltered(facts)) return 'content_filtered'
  if (isButlerQuota(facts) || isCreditBudget(facts)) return 'credit_budget_exceeded'
  if (isAccessDenied(facts)) return 'provider_http'
  if (isProviderQuota(facts)) return 'model_provider_quota'
  if (isRateLimit(facts)) return 'model_provider_rate_limit'
  if (isContextLengthError(status, text)) return 'context_length_exceeded'
  if (status !== undefined && status >= 400) return 'provider_http'
  if (/abort/i.test(text)) return 'aborted'
  if (/network|failed to fetch|load failed|econnreset|enotfound|etimedout/i.test(text)) {
    return 'network'
  }
  return 'unknown'
}

export function isCreditBudget({ status, text, code, suggest }: ModelErrorFacts): boolean {
  return (
    code === 'CREDIT_BUDGET_EXCEEDED' ||
    suggest === 'topup' ||
    /budget\s*exists|monthly credit limit has been exceeded/i.test(text) ||
    /本月.*credit.*超限|credit.*已超限|本月额度.*超/.test(text) ||
    (status === 402 && /budget|credit|insufficient/i.test(text))
  )
}

/** The butler's own quota of turns is used up; the user reads of it as of the credit limit. */
export function isButlerQuota({ text, code }: ModelErrorFacts): boolean {
  return (
    code?.toUpperCase() === 'BUTLER_QUOTA_LIMIT' ||
    /cloud butler turn limit/i.test(text) ||
    /\bBUTLER_QUOTA_LIMIT\b/.test(text)
  )
}

export function isContentFiltered({ text, code }: ModelErrorFacts): boolean {
  return (
    code?.toUpperCase() === 'CONTENT_FILTERED' ||
    /inappropriate content|content[_ ]?filter|content management policy/i.test(text) ||
    /data_inspection_failed|sensitive (content|words)/i.test(text) ||
    containsText(text, CONTENT_FILTERED_MESSAGE)
  )
}

export function isProviderQuota(facts: ModelErrorFacts): boolean {
  if (isCreditBudget(facts) || isContentFiltered(facts)) return false
  const { text, code, suggest } = facts
  return (
    code === 'MODEL_PROVIDER_QUOTA' ||
    suggest === 'switch_model' ||
    containsText(text, PROVIDER_QUOTA_MESSAGE) ||
    /temporarily unavailable due to provider quota|vendor_rate_limit/i.test(text) ||
    (/\bquota\b/i.test(text) &&
      /vendor|provider|weekly|monthly\s+usage/i.test(text) &&
      !/credit|budget\s*exists/i.test(text))
  )
}

export function isRateLimit(facts: ModelErrorFacts): boolean {
  if (isCreditBudget(facts) || isProviderQuota(facts)) return false
  return (
    facts.code === 'MODEL_PROVIDER_RATE_LIMIT' ||
    facts.suggest === 'retry' ||
    containsText(facts.text, RATE_LIMIT_MESSAGE)
  )
}

/** The account may not use the model. */
export function isAccessDenied({ status, text }: ModelErrorFacts): boolean {
  return (
    /access to model denied/i.test(text) ||
    (status === 403 && /model|eligible|permission|forbidden|access denied/i.test(text)) ||
    (/"code"\s*:\s*"403"/i.test(text) && /model group/i.test(text))
  )
}

const CONTEXT_LENGTH_TEXTS = [
  /context_length_exceeded/i,
  /maximum context length|max context length/i,
  /max(?:imum)?\s+tokens?\s+(?:for|in)\s+(?:the\s+)?(?:model|context)/i,
  /prompt is too long|prompt too long|input.{0,24}too long/i,
  /context window.{0,48}(exceed|overflow|limit|reached)/i,
  /exceed.{0,24}context/i,
  /too many (?:input |prompt )?tokens/i,
  /(输入|上下文|提示).{0,16}(过长|超出|不足|超限)/,
]

/** The conversation no longer fits into what the model can read at once. */
export function isContextLengthError(status: number | undefined, text: string): boolean {
  if (CONTEXT_LENGTH_TEXTS.some((pattern) => pattern.test(text))) return true
  const isAboutOutput = /output token|max_output|completion/i.test(text)
  return status === 400 && /context|token/i.test(text) && !isAboutOutput
}

function containsText(text: string, wanted: string): boolean {
  return text.toLowerCase().includes(wanted.toLowerCase())
}

const fromParts =
  (test: (facts: ModelErrorFacts) => boolean) =>
  (status?: number, text?: string, context?: ModelErrorContext): boolean =>
    test(gatherModelErrorFacts(status, text, context))

export const isCreditBudgetError = fromParts(isCreditBudget)
export const isProviderQuotaError = fromParts(isProviderQuota)
export const isProviderRateLimitError = fromParts(isRateLimit)
export const isModelAccessDeniedError = fromParts(isAccessDenied)

export function isContentFilteredError(text?: string, context?: ModelErrorContext): boolean {
  return isContentFiltered(gatherModelErrorFacts(undefined, text, context))
}

export function isFirstUserTurn(messages: readonly { role: string }[]): boolean {
  return messages.filter((message) => message.role === 'user').length <= 1
}
