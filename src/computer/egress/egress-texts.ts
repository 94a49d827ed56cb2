import type { EgressOverview } from '@/api/account/browser-egress-service'
import type { Translate } from '@/foundation/i18n/translate'
import { failureText } from '@/foundation/network/failure-text'

/** Which way out the browser takes unless it goes through a computer of the user. */
export function egressExitLabel(
  t: Translate,
  platformDefault: EgressOverview['platformDefault'],
): string {
  if (platformDefault === 'worker') return t('settings.desktop.exit_worker')
  if (platformDefault === 'upstream') return t('settings.desktop.exit_upstream')
  return t('settings.desktop.exit_web')
}

/** Failures that only name a status are put into words; what the server itself says stays. */
export function egressLoadErrorText(
  text: string,
  t: Translate,
  task: 'load' | 'save' = 'load',
): string {
  const error = text.trim()
  if (/\b404\b|not\s*found/i.test(error)) return t('settings.desktop.load_error_unsupported')
  if (!error || /^HTTP\s*\d{3}|\(\d{3}\)$/.test(error)) return t(`settings.desktop.${task}_error`)
  return failureText(t, error)
}

/** How the browser is online right now, while it goes through a computer of the user. */
export function egressStatusLine(
  t: Translate,
  { route, failPolicy, devices, status }: EgressOverview,
): string | undefined {
  if (route !== 'device') return undefined
  if (!status.desktopRunning) return t('settings.desktop.status_not_running')
  const active = devices.find(({ deviceId }) => deviceId === status.activeDeviceId)
  if (active && status.deviceConnected && !active.current) {
    return t('settings.desktop.status_device', { name: active.name })
  }
  if (status.effective === 'device') return t('settings.desktop.status_offline')
  if (active && failPolicy === 'default') return t('settings.desktop.status_fallback')
  return t('settings.desktop.status_waiting')
}
