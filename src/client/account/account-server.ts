import { SERVER_ENVIRONMENTS } from '@/api/account/server-environments'
import { buildHealthUrl, readServerVersionHeader } from '@/api/account/server-version'
import { withTimezoneHeader } from '@/api/http/client-headers'
import type { HttpResult } from '@/api/http/http-result'
import { nativePostJson } from '@/api/http/native-http'
import { joinServerUrl } from '@/api/http/server-url'
import { APP_VERSION, IS_DEV_BUILD } from '@/foundation/build-config'
import { asPlainObject, type JsonObject } from '@/foundation/values/json-values'
import { getHost } from '@/platform/host'
import { type PlatformName, platformName } from '@/platform/platform-name'
import type { MobileClient } from '../mobile-client'

const VERSION_TIME_LIMIT_MS = 5_000

export type AuthApiAnswer = HttpResult & { data: JsonObject }

interface EnvConfig {
  currentEnvironment: string
  environments: Record<string, { serverUrl: string }>
  isDev: boolean
}

export interface AccountServerMembers {
  getServerUrl(): string
  getEnvConfig(): Promise<EnvConfig>
  getAppVersion(): Promise<string>
  getPlatform(): Promise<PlatformName>
  getServerVersion(): Promise<string | null>
  _accountApiBase(): string
  _accountApiHeaders(): Record<string, string> | null
  /** A server named at sign-in or registration serves from then on. */
  _resolveServerUrl(url?: string): string
  /** For calls before there is an account: no token goes along. */
  _authApiPost(path: string, body: unknown, serverUrl?: string): Promise<AuthApiAnswer>
}

export function accountServerMembers({
  account,
}: Pick<MobileClient, 'account'>): AccountServerMembers {
  async function healthHeaders() {
    const request = { url: buildHealthUrl(account.serverUrl), headers: account.headers() ?? {} }
    const http = getHost().http
    if (!http) {
      const signal = AbortSignal.timeout(VERSION_TIME_LIMIT_MS)
      return (await fetch(request.url, { ...request, cache: 'no-store', signal })).headers
    }
    const answer = await http.request({
      ...request,
      method: 'GET',
      connectTimeoutMs: VERSION_TIME_LIMIT_MS,
      readTimeoutMs: VERSION_TIME_LIMIT_MS,
    })
    return answer.headers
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

    _accountApiBase: () => account.serverUrl.replace(/\/$/, ''),
    _accountApiHeaders: () => account.headers(),
    _resolveServerUrl: (url) => account.signInServerUrl(url),

    async _authApiPost(path, body, url) {
      const target = joinServerUrl(account.signInServerUrl(url), path)
      const result = await nativePostJson(target, body, withTimezoneHeader({}))
      return { ...result, data: asPlainObject(result.data) ?? {} }
    },
  }
}
