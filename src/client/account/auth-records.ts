import type { TimezoneSetting } from '@/api/account/timezone-setting'
import type { VersionPolicy } from '@/api/account/update-policy'
import type { CreditGrantList } from '@/api/grants/credit-grant-records'
import type { AvatarState } from '@/api/media/avatar-state'
import type { AsrQuota } from '@/api/speech-credentials'
import type { StorageUsage } from '@/vault/status/storage-usage'

export interface Credits {
  total: number
  monthly?: number
  permanent?: number
}

export interface UserRecord {
  id: unknown
  username: string
  isAdmin: boolean
  credit: number
  credits: Credits
}

/** "proxy": the server offers cloud chats; "direct": local chats only, with a model key of their own. */
export type LlmMode = 'proxy' | 'direct'

/** The signed-in account. A change replaces the whole record, so listeners may keep what they get. */
export interface AuthState {
  user: UserRecord | null
  accessToken: string | null
  accessTokenExpiresAt: string | null
  /** Each sign-in has its own. */
  signedInAt?: string
  mode: LlmMode | null
  liteLlmKey: string | null
  litellmUrl: string | null
  webUrl?: string | null
  globalSettings?: Record<string, unknown>
  searchProviders?: unknown[]
  skills?: unknown[]
  storage?: StorageUsage | null
  versionPolicy?: VersionPolicy | null
  creditGrants?: CreditGrantList | null
  feedback?: { enabled: boolean } | null
  avatar?: AvatarState | null
  asr?: AsrQuota | null
  allowRemoteAccess?: boolean | null
  timezone?: TimezoneSetting | null
}

export const SIGNED_OUT: AuthState = {
  user: null,
  accessToken: null,
  accessTokenExpiresAt: null,
  mode: null,
  liteLlmKey: null,
  litellmUrl: null,
}

/** The code of an error that says that only a signed-in account with cloud chats may do this. */
export const CLOUD_SIGN_IN_REQUIRED = 'CLOUD_SIGN_IN_REQUIRED'
