import { currentDeviceId, getDeviceInfo, toDeviceRegistration } from '@/api/account/device-identity'
import { withClientHeaders } from '@/api/http/client-headers'
import { request } from '@/api/http/request'
import { joinServerUrl } from '@/api/http/server-url'
import { registerMediaAuthProvider } from '@/api/media/media-resolver'
import type { McpClient } from '@/engine/mcp-client'
import { APP_VERSION } from '@/foundation/build-config'
import { onNetworkReturn } from '@/foundation/network/network-return'
import { removeLocal } from '@/foundation/state/local-store'
import { getHost } from '@/platform/host'
import { IS_NATIVE } from '@/platform/platform-name'
import { resolveMaxSyncFileBytes } from '@/vault/cycle/rules/content-rules'
import { normalizeStorageUsage } from '@/vault/status/storage-usage'
import { setTrafficReportAuth, trafficCounter } from '@/vault/status/traffic-counter'
import type { Account } from '../account/account'
import { connectTools } from '../account/sign-in'
import type { ChatNews } from '../cloud-chat/chat-notify'
import type { ChatRegistry } from '../cloud-chat/chat-registry'
import type { Vault } from '../notes/vault'
import type { Appearance } from '../settings/appearance'
import type { BackgroundTurns } from './background-turns'

const USER_REFRESH_MS = 60_000
const LEGACY_CREDENTIALS_KEY = 'orbel_saved_creds'

interface AppParts {
  account: Account
  appearance: Appearance
  vault: Vault
  mcpClient: McpClient
  registry: ChatRegistry
  news: ChatNews
  background: BackgroundTurns
  bindProfile: () => Promise<void>
  finishWriting: () => Promise<void>
  refreshUserData: () => Promise<unknown>
  refreshOrbelRoster: () => Promise<unknown>
}

/** What uses the account without being asked, wherever it may be. */
function connectServices({ account, vault, mcpClient }: AppParts): void {
  const { sync } = vault
  mcpClient.setAuthFailureHandler((failure) => account.reportFailure(failure))
  sync.setAuthFailureHandler((failure) => account.reportFailure(failure))
  setTrafficReportAuth({
    getAccessToken: () => account.state.accessToken,
    getWebUrl: () => account.serverUrl,
  })
  sync.setResourceUsageListener((report) => {
    const storage = normalizeStorageUsage(report.storage)
    if (storage) account.change({ storage })
  })
  const limitFiles = () => sync.setMaxSyncFileBytes(resolveMaxSyncFileBytes(account.state.storage))
  account.onChange(limitFiles)
  limitFiles()
  registerMediaAuthProvider(() => {
    const { accessToken } = account.state
    return accessToken
      ? { webUrl: account.serverUrl, accessToken, deviceId: currentDeviceId() }
      : null
  })
}

/** Tells the account's server that this device uses it. */
async function registerDevice(account: Account): Promise<void> {
  const { accessToken } = account.state
  const device = getDeviceInfo(APP_VERSION)
  if (!account.serverUrl || !accessToken || !device.deviceId) return
  const headers = withClientHeaders(
    { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' },
    device.deviceId,
  )
  const url = joinServerUrl(account.serverUrl, '/api/client/devices')
  await request({ method: 'POST', url, headers, body: toDeviceRegistration(device) })
}

function greetServer({ account, mcpClient }: AppParts): void {
  const { accessToken, user } = account.state
  if (accessToken) {
    connectTools(account, mcpClient)
    void registerDevice(account)
  } else if (user) {
    queueMicrotask(() =>
      account.reportFailure({
        code: 'AUTH_MISSING',
        message: 'Authentication expired. Please login again.',
      }),
    )
  }
}

function followAppState(parts: AppParts): void {
  const { account, news, background, refreshUserData, finishWriting } = parts
  globalThis.document?.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') {
      // Phones end hidden apps without a word.
      void finishWriting()
      void trafficCounter.flush()
    } else {
      void refreshUserData()
      void registerDevice(account)
      connectTools(account, parts.mcpClient)
    }
  })
  // In a test there is no page, and no network to be watched.
  if (globalThis.window) {
    onNetworkReturn(() => {
      if (document.visibilityState === 'hidden') return
      void refreshUserData()
      connectTools(account, parts.mcpClient)
      void parts.vault.sync.performSyncCycle()
      news.socket.stop()
      news.socket.start()
    })
  }
  if (!IS_NATIVE) return
  getHost().app.onActiveChange((isActive) => {
    if (isActive) {
      void refreshUserData()
      void registerDevice(account)
      void background.comeBack()
      news.socket.start()
    } else {
      background.leave()
      news.socket.stop()
    }
  })
}

/** Gifts, orbels and the like have their names from the server, in the language that it was asked in. */
function followLanguage({ appearance, refreshUserData, refreshOrbelRoster }: AppParts): void {
  let known = appearance.locale()
  appearance.members.onLocaleChanged(({ resolved }) => {
    if (resolved === known) return
    known = resolved
    void refreshUserData()
    void refreshOrbelRoster()
  })
}

/** Starts what keeps the account of the last run fresh. The order matters. */
export function beginAppLife(parts: AppParts): void {
  const { account, registry, news, bindProfile, refreshUserData } = parts
  removeLocal(LEGACY_CREDENTIALS_KEY)
  connectServices(parts)
  greetServer(parts)
  void bindProfile().then(() => {
    if (account.state.accessToken) trafficCounter.start()
  })
  setInterval(() => void refreshUserData(), USER_REFRESH_MS)
  void refreshUserData()
  followAppState(parts)
  followLanguage(parts)
  news.socket.start()
  void registry.resumeTurns()
}
