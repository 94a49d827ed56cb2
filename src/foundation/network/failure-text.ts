import { errorText } from '../async/error-text'
import { isTextKey, type Translate } from '../i18n/translate'
import { isNetworkErrorText } from './network-errors'

/** Stands where the server, or what stands before it, refused without a word of its own. */
const WORDLESS = /^HTTP (\d{3})$/

/** Its text is for the user already, and may speak of the network without being the network's error. */
export class ReadableError extends Error {}

/** What the server said, or in plain words why it said nothing. */
export function failureText(t: Translate, error: unknown): string {
  const text = errorText(error)
  if (error instanceof ReadableError) return text
  const words = inWords(t, text)
  return words === text && isNetworkErrorText(text) ? t('network.offline_banner') : words
}

/** A bare status is no text for a user; all else stays as it is. */
export function inWords(t: Translate, text: string): string {
  const status = WORDLESS.exec(text)?.[1]
  if (!status) return text
  if (status.startsWith('5')) return t('chat.network_error.body')
  const key = `network.refused.${status}`
  return t(isTextKey(key) ? key : 'network.refused')
}
