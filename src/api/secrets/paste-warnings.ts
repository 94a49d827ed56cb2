import type { CloudAuth } from '../http/client-headers'
import { normalizePasteWarning, type SecretPasteWarningState } from './secret-records'
import { requestSecrets } from './secrets-request'

/** Null on any failure: the warnings then go by what this device knows. */
export async function getPasteWarningState(
  auth: CloudAuth,
): Promise<SecretPasteWarningState | null> {
  const result = await requestSecrets(auth, 'GET', '/paste-warnings')
  return result.ok ? normalizePasteWarning(result.data) : null
}

/** Counts a warning, with what the user did about it. Null on any failure. */
export async function postPasteDecision(
  auth: CloudAuth,
  { decision, mute }: { decision: 'send' | 'cancel'; mute?: boolean },
): Promise<SecretPasteWarningState | null> {
  const body = mute ? { decision, mute } : { decision }
  const result = await requestSecrets(auth, 'POST', '/paste-warnings', body)
  return result.ok ? normalizePasteWarning(result.data) : null
}
