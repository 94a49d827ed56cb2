import { errorText } from '../async/error-text'
import type { Translate } from '../i18n/translate'
import { isNetworkErrorText } from './network-errors'

/** A server that is down says nothing itself; what stands before it sends a page in its place. */
const SILENT_SERVER = /^HTTP 5\d\d$/

/** What the server said, or in plain words that it could not be reached. */
export function failureText(t: Translate, error: unknown): string {
  const text = errorText(error)
  if (SILENT_SERVER.test(text)) return t('chat.network_error.body')
  return isNetworkErrorText(text) ? t('network.offline_banner') : text
}
