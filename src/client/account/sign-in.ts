import { requestAccount } from '@/api/account/account-request'
import { currentDeviceId, currentDeviceRegistration } from '@/api/account/device-identity'
import { isSmsUnsupportedResponse, SMS_LOGIN_UNSUPPORTED } from '@/api/account/login-methods'
import { normalizeVersionPolicy, type VersionPolicy } from '@/api/account/update-policy'
import { withTimezoneHeader } from '@/api/http/client-headers'
import type { HttpResult } from '@/api/http/http-result'
import { joinServerUrl } from '@/api/http/server-url'
import { invalidateAvatarCaches } from '@/api/media/media-url-cache'
import type { McpClient } from '@/engine/mcp-client'
import { APP_VERSION } from '@/foundation/build-config'
import { asList, asPlainObject, asText, type JsonObject } from '@/foundation/values/json-values'
import { trafficCounter } from '@/vault/status/traffic-counter'
import type { Vault } from '../notes/vault'
import type { Account } from './account'
import { authStateOfSignIn, normalizeUser } from './auth-answers'
import { SIGNED_OUT } from './auth-records'

/** Signing out must not wait for a server that does not answer. */
const LAST_TRAFFIC_REPORT_MS = 2_000

export interface SignInFailure {
  error: string
  code?: string
  versionPolicy?: VersionPolicy
}

type SignInAnswer = (JsonObject & { error?: undefined }) | SignInFailure

export interface SignInMembers {
  login(username: string, password: string, serverUrl?: string): Promise<SignInAnswer>
  loginWithSms(phone: string, code: string, serverUrl?: string): Promise<SignInAnswer>
  logout(): Promise<void>
}

function failureOf(result: HttpResult): SignInFailure {
  const answer = asPlainObject(result.data) ?? {}
  const failure: SignInFailure = {
    error: result.error || asText(answer.error) || `HTTP ${result.status}`,
  }
  const code = asText(answer.code)
  const versionPolicy = normalizeVersionPolicy(answer.versionPolicy)
  if (code) failure.code = code
  if (versionPolicy) failure.versionPolicy = versionPolicy
  return failure
}

interface SignInParts {
  account: Account
  vault: Vault
  mcpClient: McpClient
  /** Turns everything that is kept per account over to the signed-in one, or to nobody's. */
  bindProfile: () => Promise<void>
  /** Ends what the leaving account still has running on this device. */
  endWork: () => Promise<void>
  finishWriting: () => Promise<void>
  onSignedIn: () => void
}

export function signInMembers(parts: SignInParts): SignInMembers {
  const { account, vault, mcpClient, bindProfile, endWork, finishWriting, onSignedIn } = parts

  async function adopt(answer: JsonObject): Promise<void> {
    const models = asList(answer.availableModels)
    const signedInAt = new Date().toISOString()
    const state = { ...authStateOfSignIn(answer), signedInAt }
    account.replace(state, models.length > 0 ? models : undefined)
    connectTools(account, mcpClient)
    await bindProfile()
    trafficCounter.start()
    onSignedIn()
  }

  async function signIn(path: string, body: JsonObject, serverUrl?: string) {
    const device = currentDeviceRegistration(APP_VERSION)
    return requestAccount({
      method: 'POST',
      url: joinServerUrl(account.signInServerUrl(serverUrl), path),
      headers: withTimezoneHeader({}),
      body: { ...body, ...device, tokenPersistence: 'app_wrapped' },
    })
  }

  async function accept(result: HttpResult): Promise<SignInAnswer> {
    const answer = asPlainObject(result.data)
    if (!result.ok || !answer) return failureOf(result)
    if (answer.error) return answer as unknown as SignInFailure
    // A proxy may answer in the server's place, and nobody is signed in.
    if (!normalizeUser(answer)) return failureOf(result)
    await adopt(answer)
    return answer as SignInAnswer
  }

  return {
    login: async (username, password, serverUrl) =>
      accept(await signIn('/api/client/login', { username, password }, serverUrl)),

    async loginWithSms(phone, code, serverUrl) {
      const body = { phone: phone.trim(), code: code.trim() }
      const result = await signIn('/api/client/login/sms', body, serverUrl)
      const serverError = asPlainObject(result.data)?.error
      if (!result.ok && isSmsUnsupportedResponse(result.status, serverError)) {
        return { error: failureOf(result).error, code: SMS_LOGIN_UNSUPPORTED }
      }
      return accept(result)
    },

    async logout() {
      account.beginEpoch()
      await endWork()
      await vault.sync.stop()
      await Promise.race([
        trafficCounter.flush(),
        new Promise((resolve) => setTimeout(resolve, LAST_TRAFFIC_REPORT_MS)),
      ])
      trafficCounter.stop()
      // What could not be reported belongs to nobody else's account.
      trafficCounter.discard()
      // What the user did to notes in the meantime belongs to this account too.
      await finishWriting()
      await vault.changesEnded()

      const { avatar } = account.state
      invalidateAvatarCaches(avatar)
      const nothing = { avatar: null, storage: null, creditGrants: null, feedback: null, asr: null }
      account.replace({ ...SIGNED_OUT, ...nothing, searchProviders: [], skills: [] }, [])
      mcpClient.disconnect()
      await bindProfile()
    },
  }
}

/** The tools of the server are the signed-in account's. */
export function connectTools({ state }: Account, mcpClient: McpClient): void {
  const { accessToken, webUrl } = state
  if (accessToken && webUrl) mcpClient.updateCredentials(webUrl, accessToken, currentDeviceId())
  else mcpClient.disconnect()
}
