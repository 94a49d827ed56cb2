import {
  isContentFilteredError,
  isCreditBudgetError,
  isModelAccessDeniedError,
  isProviderQuotaError,
  isProviderRateLimitError,
} from '@/api/model-errors/kinds'
import { modelStreamErrorMessage } from '@/api/model-errors/messages'
import type { Translate } from '@/foundation/i18n/translate'
import { inWords } from '@/foundation/network/failure-text'

/** What the user reads of a failed reply. Without a kind the text alone decides. */
export function chatErrorText(t: Translate, text: string, kind?: string): string {
  const is = (kinds: string[], tells: () => boolean) => (kind ? kinds.includes(kind) : tells())

  if (
    is(['credit_budget_exceeded', 'butler_quota_limit'], () => isCreditBudgetError(undefined, text))
  ) {
    return t('chat.error.credit_budget_exceeded')
  }
  if (is(['content_filtered'], () => isContentFilteredError(text))) {
    return t('chat.error.content_filtered')
  }
  if (isModelAccessDeniedError(undefined, text)) return t('chat.error.service_exception')
  if (is(['model_provider_quota'], () => isProviderQuotaError(undefined, text))) {
    return t('chat.error.model_provider_quota')
  }
  if (is(['model_provider_rate_limit'], () => isProviderRateLimitError(undefined, text))) {
    return t('chat.error.model_provider_rate_limit')
  }
  return modelStreamErrorMessage(text) ?? inWords(t, text)
}
