import { errorText } from '@/foundation/async/error-text'
import type { Translate } from '@/foundation/i18n/translate'
import { isNetworkErrorText } from './network-errors'

/** What the server said, or in plain words that it could not be reached. */
export function failureText(t: Translate, error: unknown): string {
  const text = errorText(error)
  return isNetworkErrorText(text) ? t('network.offline_banner') : text
}
