import {
  gatherModelErrorFacts,
  type ModelErrorContext,
  type ModelErrorFacts,
  parseModelErrorBody,
} from './facts'
import {
  isAccessDenied,
  isButlerQuota,
  isContentFiltered,
  isContextLengthError,
  isCreditBudget,
  isCreditBudgetError,
  isProviderQuota,
  isRateLimit,
} from './kinds'
import {
  CONTENT_FILTERED_MESSAGE,
  CONTEXT_OVERFLOW_FIRST_TURN_MESSAGE,
  CREDIT_LIMIT_MESSAGE,
  PROVIDER_QUOTA_MESSAGE,
  RATE_LIMIT_MESSAGE,
  SERVICE_UNAVAILABLE_MESSAGE,
} from './texts'

/** What the user reads of a failed turn. */
export function turnFailureMessage(text = '', context: ModelErrorContext = {}): string {
  const facts = gatherModelErrorFacts(undefined, text, context)
  const known = knownFailureMessage(facts)
  if (known) return known
  if (context.isFirstUserTurn && isContextLengthError(facts.status, facts.text)) {
    return CONTEXT_OVERFLOW_FIRST_TURN_MESSAGE
  }
  if (text.trim()) {
    return modelStreamErrorMessage(text) ?? parseModelErrorBody(text)?.message ?? text.trim()
  }
  return context.httpStatus
    ? modelHttpErrorMessage(context.httpStatus, context)
    : 'The model stream stopped unexpectedly.'
}

/** What the user reads of a failure told in the middle of a reply; null when its text will do. */
export function modelStreamErrorMessage(text = ''): string | null {
  const known = knownFailureMessage(gatherModelErrorFacts(undefined, text))
  if (known) return known
  return /\b402\b/.test(text) && isCreditBudgetError(402, text) ? CREDIT_LIMIT_MESSAGE : null
}

function knownFailureMessage(facts: ModelErrorFacts): string | null {
  if (isContentFiltered(facts)) return CONTENT_FILTERED_MESSAGE
  if (isCreditBudget(facts) || isButlerQuota(facts)) return CREDIT_LIMIT_MESSAGE
  if (isAccessDenied(facts)) return SERVICE_UNAVAILABLE_MESSAGE
  if (isProviderQuota(facts)) return facts.message ?? PROVIDER_QUOTA_MESSAGE
  if (isRateLimit(facts)) return facts.message ?? RATE_LIMIT_MESSAGE
  return null
}

/** A conversation that grew too long shows the whole answer, which tells by how much. */
function modelHttpErrorMessage(status: number, { bodyText = '', statusText }: ModelErrorContext) {
  const isTooLong = isContextLengthError(status, `${bodyText}\n${statusText ?? ''}`)
  const message = isTooLong ? undefined : parseModelErrorBody(bodyText)?.message
  const detail = bodyText.trim() || statusText || 'provider error'
  return message ?? `Model request failed (${status}): ${detail}`
}
