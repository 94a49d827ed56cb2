import { errorText } from '@/foundation/async/error-text'
import type { Translate } from '@/foundation/i18n/translate'
import { inWords, ReadableError } from '@/foundation/network/failure-text'
import { isNetworkErrorText, isTransientStatus } from '@/foundation/network/network-errors'
import type { TextKey } from '@/foundation/strings'

/** Names of classes and methods that error texts begin with on their way from the desktop app. */
const TECHNICAL_PREFIXES = [
  /^Error invoking remote method '[^']*':\s*/i,
  /^(?:Error:\s*)?CloudOrbelApiError:\s*/i,
]

const MAINTENANCE = /under\s+maintenance|系统维护/i

/** Why something with an orbel failed, for the user to read. */
export function cloudOrbelErrorText(
  error: unknown,
  t: Translate,
  fallback: TextKey = 'orbels.cloud.list_failed',
): string {
  if (codeOf(error) === 'CLOUD_SIGN_IN_REQUIRED') return t('orbels.cloud.unavailable')
  const text = TECHNICAL_PREFIXES.reduce(
    (rest, prefix) => rest.replace(prefix, ''),
    errorText(error),
  ).trim()
  if (MAINTENANCE.test(text)) return t('orbels.cloud.maintenance')
  const status = error instanceof Error && 'status' in error ? error.status : undefined
  const isOffline = typeof status === 'number' && isTransientStatus(status)
  if (isOffline || isNetworkErrorText(text)) return t('network.offline_banner')
  return inWords(t, text) || t(fallback)
}

/** For the end of a call: lets it fail with a text that the user can read. */
export const failReadably =
  (t: Translate, fallback?: TextKey) =>
  (error: unknown): never => {
    throw new ReadableError(cloudOrbelErrorText(error, t, fallback))
  }

/** Whether the server does not know what it was asked about. */
export const isMissing = (error: unknown): boolean =>
  error instanceof Error && 'status' in error && error.status === 404

const INVALID_AVATAR_ID = /invalid avatarid|INVALID_AVATAR_ID/i

/** Whether the server knows no avatar of the id that it was given. */
export const isRefusedAvatarId = (error: unknown): boolean =>
  INVALID_AVATAR_ID.test(String(codeOf(error))) || INVALID_AVATAR_ID.test(errorText(error))

const codeOf = (error: unknown) =>
  error instanceof Error && 'code' in error ? error.code : undefined
