import { isNetworkErrorText } from '@/engine/network-errors'
import type { Translate } from '@/foundation/i18n/translate'

/** What the server said, or in plain words that it could not be reached. */
export const failureText = (t: Translate, error: string): string =>
  isNetworkErrorText(error) ? t('network.offline_banner') : error
