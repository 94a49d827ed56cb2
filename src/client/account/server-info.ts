import { SERVER_ENVIRONMENTS } from '@/api/account/server-environments'
import { buildHealthUrl, readServerVersionHeader } from '@/api/account/server-version'
import { requestNatively } from '@/api/http/native-http'
import { APP_VERSION, IS_DEV_BUILD } from '@/foundation/build-config'
import { phoneHttp } from '@/platform/host'
import { type PlatformName, platformName } from '@/platform/platform-name'
import type { Account } from './account'

const VERSION_TIME_LIMIT_MS = 5_000

interface EnvConfig {
  currentEnvironment: string
  environments: Record<string, { serverUrl: string }>
  isDev: boolean
}

export interface ServerInfoMembers {
  getServerUrl(): string
  getEnvConfig(): Promise<EnvConfig>
  getAppVersion(): Promise<string>
  getPlatform(): Promise<PlatformName>
  getServerVersion(): Promise<string | null>
}

export function serverInfoMembers(account: Account): ServerInfoMembers {
  async function healthHeaders() {
    const request = { url: buildHealthUrl(account.serverUrl), headers: account.headers() ?? {} }
    const http = phoneHttp()
    if (!http) {
      const signal = AbortSignal.timeout(VERSION_TIME_LIMIT_MS)
      return (await fetch(request.url, { ...request, cache: 'no-store', signal })).headers
    }
    return (await requestNatively(http, { ...request, timeLimitMs: VERSION_TIME_LIMIT_MS })).headers
  }

  return {
    getServerUrl: () => account.serverUrl,

    getEnvConfig: async () => ({
      currentEnvironment: account.environment,
      environments: Object.fromEntries(
        Object.values(SERVER_ENVIRONMENTS).map(({ name, serverUrl }) => [name, { serverUrl }]),
      ),
      isDev: IS_DEV_BUILD,
    }),

    getAppVersion: async () => APP_VERSION,
    getPlatform: async () => platformName,

    async getServerVersion() {
      try {
        return readServerVersionHeader(await healthHeaders()) ?? null
      } catch {
        return null
      }
    },
  }
}
