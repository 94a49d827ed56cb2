import { currentDeviceId, withCurrentDeviceHeaders } from '@/api/account/device-identity'
import { environmentServerUrl } from '@/api/account/server-environments'
import type { CloudAuth } from '@/api/http/client-headers'
import { type AuthFailure, extractAuthFailure } from '@/api/http/http-result'
import { APP_ENV } from '@/foundation/build-config'
import { type ModelEntry, normalizeAvailableModel } from '@/foundation/models/model-entries'
import { Listeners } from '@/foundation/state/listeners'
import { readLocalJson, removeLocal, writeLocal } from '@/foundation/state/local-store'
import { asPlainObject, asText, isRecord } from '@/foundation/values/json-values'
import type { Credentials } from '@/platform/credentials/credentials'
import { accountIdOfUser } from '@/vault/accounts/account-storage-layout'
import { restoredAuthState } from './auth-answers'
import { type AuthState, CLOUD_SIGN_IN_REQUIRED, SIGNED_OUT } from './auth-records'

const AUTH_STATE_KEY = 'orbel_auth_state'
const AVAILABLE_MODELS_KEY = 'orbel_available_models'
const LEGACY_SYNC_METADATA_KEY = 'orbel_sync_metadata'
const ANONYMOUS_PROFILE = 'anonymous'

/** Who is signed in, and what the server said of them. Begins with the account of the last run. */
export class Account {
  private current = SIGNED_OUT
  private offeredModels: ModelEntry[] = []
  private epochNumber = 0
  /** Whether the device holds the record of the account: it may have no room for it. */
  private isStored = false
  /** For calls before there is an account, whose server then takes its place. */
  private namedServerUrl: string
  private readonly listeners = new Listeners<AuthState>()
  private readonly failureListeners = new Listeners<AuthFailure>()

  constructor(
    private readonly credentials: Credentials,
    readonly environment: string = APP_ENV,
  ) {
    this.namedServerUrl = environmentServerUrl(environment)
    this.restore()
  }

  get state(): AuthState {
    return this.current
  }

  /**
   * Goes up with every change of account. Background work notes it at its start and stops when it
   * finds another number after a wait.
   */
  get epoch(): number {
    return this.epochNumber
  }

  beginEpoch(): number {
    this.epochNumber += 1
    return this.epochNumber
  }

  /** Hears of every change, as soon as it is stored. */
  readonly onChange = this.listeners.add

  /** Hears that the server no longer accepts the sign-in. */
  readonly onFailure = this.failureListeners.add

  /** Takes over what is news about the account. */
  change(changes: Partial<AuthState>): void {
    this.current = { ...this.current, ...changes }
    if (!this.isReplacedElsewhere()) this.store()
    this.tell()
  }

  /** Somebody signed in or out. Without a list of models the one known stays. */
  replace(state: AuthState, models?: unknown[]): void {
    this.current = state
    if (models) this.offerModels(models)
    this.store()
    this.tell()
  }

  /**
   * A phone puts the tabs to sleep that are not in sight. One that wakes up after another has signed out,
   * or somebody else in, must not put its account back: it would get the other one's secrets.
   */
  private isReplacedElsewhere(): boolean {
    const stored = asPlainObject(readLocalJson(AUTH_STATE_KEY))
    const isSame = stored && asText(stored.signedInAt) === this.current.signedInAt
    return this.isStored && !isSame
  }

  private tell(): void {
    this.listeners.notifyEach(this.current, (error) =>
      console.error('[Auth] A listener failed after a change of the account:', error),
    )
  }

  /** Ends when the secrets have reached the device's safe place, or have failed to. */
  whenStored(): Promise<void> {
    return this.credentials.stored()
  }

  reportFailure(failure: AuthFailure): void {
    this.failureListeners.notify(failure)
  }

  /** Whether an error says that the server no longer accepts the sign-in; tells everybody if so. */
  recordRefusal(error: unknown): boolean {
    const failure = extractAuthFailure(error)
    if (failure) this.reportFailure(failure)
    return failure !== null
  }

  get serverUrl(): string {
    return this.current.webUrl || this.namedServerUrl
  }

  /** A server named at sign-in or registration serves from then on. */
  signInServerUrl(url?: string): string {
    if (url) this.namedServerUrl = url
    return this.namedServerUrl
  }

  /** What requests of the signed-in account carry. */
  headers(): Record<string, string> | null {
    const { accessToken } = this.current
    if (!accessToken) return null
    return withCurrentDeviceHeaders({ Authorization: `Bearer ${accessToken}` })
  }

  /** For calls that any signed-in account may make. */
  auth(): CloudAuth | null {
    const { accessToken } = this.current
    const webUrl = this.serverUrl
    return accessToken && webUrl ? { webUrl, accessToken, deviceId: currentDeviceId() } : null
  }

  /** For cloud chats and orbels, which only some accounts have. */
  cloudAuth(): CloudAuth | null {
    return this.current.mode === 'proxy' ? this.auth() : null
  }

  requireCloudAuth(message = '云端奥贝需要登录 Orbel 账号。'): CloudAuth {
    const auth = this.cloudAuth()
    if (!auth) throw Object.assign(new Error(message), { code: CLOUD_SIGN_IN_REQUIRED })
    return auth
  }

  /** An answer that comes after a change of account says nothing of the next one. */
  isSignedInWith({ accessToken }: CloudAuth): boolean {
    return this.current.accessToken === accessToken
  }

  /** What calls of the model carry. */
  get modelKey(): string | null {
    const { mode, liteLlmKey, accessToken } = this.current
    return mode === 'direct' ? liteLlmKey : accessToken
  }

  /** Whether a model may be asked for more than replies: titles of chats, summaries of long ones. */
  get canAskAside(): boolean {
    return this.current.mode === 'proxy' && Boolean(this.modelKey && this.current.litellmUrl)
  }

  /** The models that the account may choose from. */
  get models(): ModelEntry[] {
    return this.offeredModels
  }

  offerModels(models: unknown[]): void {
    this.offeredModels = models.filter(isRecord).map(normalizeAvailableModel)
    if (this.current.user) writeLocal(AVAILABLE_MODELS_KEY, JSON.stringify(this.offeredModels))
  }

  /** The folder of what belongs to the signed-in account, or to nobody. */
  get profileId(): string {
    return accountIdOfUser(this.current.user) ?? ANONYMOUS_PROFILE
  }

  /** The key under which the signed-in profile keeps a setting. */
  storageKey(baseKey: string): string {
    return `${baseKey}__${this.profileId}`
  }

  /** The two secrets go to the device's safe place, everything else to local storage. */
  private store(): void {
    const { accessToken, liteLlmKey, ...record } = this.current
    const isSignedIn = record.user !== null
    this.credentials.set('access-token', isSignedIn ? accessToken : null)
    this.credentials.set('llm-proxy-key', isSignedIn ? liteLlmKey : null)
    if (isSignedIn) {
      const text = JSON.stringify({ ...record, env: this.environment })
      this.isStored = writeLocal(AUTH_STATE_KEY, text)
    } else {
      this.isStored = false
      removeLocal(AUTH_STATE_KEY)
      removeLocal(AVAILABLE_MODELS_KEY)
    }
  }

  private restore(): void {
    const record = asPlainObject(readLocalJson(AUTH_STATE_KEY))
    if (!record) return
    if (record.env !== this.environment) {
      console.info(
        `[Auth] Env changed (${record.env} → ${this.environment}), clearing cached auth state and credentials`,
      )
      this.store()
      removeLocal(LEGACY_SYNC_METADATA_KEY)
      return
    }
    this.current = restoredAuthState(record, {
      accessToken: this.credentials.get('access-token'),
      liteLlmKey: this.credentials.get('llm-proxy-key'),
    })
    this.isStored = true
    const withoutSlashes = (url?: string | null) => url?.replace(/\/+$/, '')
    if (withoutSlashes(this.current.webUrl) !== withoutSlashes(asText(record.webUrl))) this.store()
    const models = readLocalJson(AVAILABLE_MODELS_KEY)
    if (Array.isArray(models)) {
      this.offeredModels = models.filter(isRecord).map(normalizeAvailableModel)
    }
  }
}

/** Makes members of functions that ask the server: the client adds the account, or refuses. */
export function accountCalls(account: { requireCloudAuth(): CloudAuth }) {
  return <Input extends unknown[], Result>(
    call: (auth: CloudAuth, ...input: Input) => Promise<Result>,
  ) => {
    return async (...input: Input): Promise<Result> => call(account.requireCloudAuth(), ...input)
  }
}
