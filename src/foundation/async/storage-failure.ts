import type { Translate } from '../i18n/translate'
import { errorText } from './error-text'

/** Browsers, Android and iPhones each tell a full disk in their own way. */
function isStorageFull(error: unknown): boolean {
  if (error instanceof Error && error.name === 'QuotaExceededError') return true
  return /\bENOSPC\b|because the volume .+ is out of space/.test(errorText(error))
}

/** Why something could not be kept on this device. */
export const storageFailureText = (t: Translate, error: unknown): string =>
  isStorageFull(error) ? t('mobile.storage_full') : errorText(error)
