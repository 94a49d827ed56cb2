import { errorText } from '../async/error-text'
import { isTextKey, type Translate } from '../i18n/translate'
import { isNetworkErrorText } from './network-errors'

/** Stands where the server, or what stands before it, refused without a word of its own. */
const WORDLESS = /^HTTP (\d{3})$/

/** What the server said, or in plain words why it said nothing. */
export function failureText(t: Translate, error: unknown): string {
  const text = errorText(error)
  const words = inWords(t, text)
  // What has been put into words before may speak of the network too.
  const isRaw = words === text && text !== t('chat.network_error.body')
  return isRaw && isNetworkErrorText(text) ? t('network.offline_banner') : words
}

/** A bare status is no text for a user; all else stays as it is. */
export function inWords(t: Translate, text: string): string {
  const status = WORDLESS.exec(text)?.[1]
  if (!status) return text
  if (status.startsWith('5')) return t('chat.network_error.body')
  const key = `network.refused.${status}`
  return t(isTextKey(key) ? key : 'network.refused')
}
