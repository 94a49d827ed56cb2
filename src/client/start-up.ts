import { currentDeviceId } from '@/api/account/device-identity'
import { registerMediaAuthProvider } from '@/api/media/media-resolver'
import { onReminderNotificationTap } from '@/api/orbels/reminder-notifications'
import { readLocal, removeLocal } from '@/foundation/state/local-store'
import { normalizeStorageUsage } from '@/vault/status/storage-usage'
import { setTrafficReportAuth, trafficCounter } from '@/vault/status/traffic-counter'
import { followAppState } from './app-state'
import type { MobileClient } from './mobile-client'

const USER_REFRESH_MS = 60_000
const LEGACY_CREDENTIALS_KEY = 'orbel_saved_creds'

export interface StartUpMembers {
  _initSync(): void
}

export function startUpMembers(
  client: Pick<MobileClient, 'authState' | '_bindAccountProfile'>,
): StartUpMembers {
  return {
    _initSync() {
      void client._bindAccountProfile().then(() => {
        if (client.authState.accessToken) trafficCounter.start()
      })
    },
  }
}

function connectServices(client: MobileClient): void {
  const emitAuthFailure = client._emitAuthFailure
  client.mcpClient.setAuthFailureHandler(emitAuthFailure)
  client.syncManager.setAuthFailureHandler(emitAuthFailure)
  setTrafficReportAuth({
    getAccessToken: () => client.authState.accessToken,
    getWebUrl: () => client.getServerUrl(),
  })
  client.syncManager.setResourceUsageListener((report) => {
    const storage = normalizeStorageUsage(report.storage)
    if (!storage) return
    client._changeAuth({ storage })
    client._applySyncFileSizeLimit()
  })
  client._applySyncFileSizeLimit()
  registerMediaAuthProvider(() => {
    const { accessToken } = client.authState
    if (!accessToken) return null
    return { webUrl: client.getServerUrl(), accessToken, deviceId: currentDeviceId() }
  })
}

function greetServer(client: MobileClient): void {
  const { accessToken, user, webUrl } = client.authState
  if (accessToken) {
    if (webUrl) client.mcpClient.updateCredentials(webUrl, accessToken, currentDeviceId())
    void client._registerDevice()
  } else if (user) {
    queueMicrotask(() =>
      client._emitAuthFailure({
        code: 'AUTH_MISSING',
        message: 'Authentication expired. Please login again.',
      }),
    )
  }
}

/** Brings the account of the last run back and starts what keeps it fresh. The order matters. */
export function startClient(client: MobileClient): void {
  onReminderNotificationTap((homeSessionId) => client._openReminder(homeSessionId))
  if (readLocal(LEGACY_CREDENTIALS_KEY) !== null) removeLocal(LEGACY_CREDENTIALS_KEY)
  client._loadLocale()
  client._loadTheme()
  connectServices(client)
  greetServer(client)
  client._initSync()
  setInterval(() => void client.refreshUserData(), USER_REFRESH_MS)
  void client.refreshUserData()
  client._syncAvatarPendingPoll()
  client.account.onChange(() => {
    client._syncAvatarPendingPoll()
    client._chatNotify.sync()
  })
  followAppState(client)
  client._chatNotify.start()
  void client._resumeCloudTurnsOnStartup()
  globalThis.window?.addEventListener('languagechange', () => client._refreshAutoLocale())
}
