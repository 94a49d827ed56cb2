import { resolveAllowRemoteAccess } from '@/api/account/remote-access'
import { resolveLegacyServerUrl } from '@/api/account/server-environments'
import { normalizeTimezoneSetting } from '@/api/account/timezone-setting'
import { normalizeVersionPolicy } from '@/api/account/update-policy'
import { normalizeFeedbackFlag } from '@/api/feedback/feedback-records'
import { type CreditGrantList, normalizeCreditGrantList } from '@/api/grants/credit-grant-records'
import { createEmptyAvatarState, normalizeAvatarState } from '@/api/media/avatar-state'
import { normalizeAsrQuota } from '@/api/speech-credentials'
import {
  asList,
  asPlainObject,
  asText,
  finiteNumber,
  type JsonObject,
  oneOf,
} from '@/foundation/values/json-values'
import { normalizeStorageUsage } from '@/vault/status/storage-usage'
import type { AuthState, Credits, LlmMode, UserRecord } from './auth-records'

const LLM_MODES: readonly LlmMode[] = ['proxy', 'direct']

const NO_GRANTS: CreditGrantList = { count: 0, items: [] }

/** What the total consists of, as far as the record says it. */
function creditParts(record: JsonObject): Omit<Credits, 'total'> {
  const monthly = finiteNumber(record.monthly)
  const permanent = finiteNumber(record.permanent)
  return {
    ...(monthly !== undefined && { monthly }),
    ...(permanent !== undefined && { permanent }),
  }
}

/** The user of a sign-in answer. Older servers tell the credits in other places. */
export function normalizeUser(answer: JsonObject): UserRecord | null {
  const user = asPlainObject(answer.user)
  if (!user) return null
  const given = asPlainObject(user.credits) ?? asPlainObject(answer.credits) ?? {}
  const total =
    finiteNumber(given.total) ?? finiteNumber(user.total) ?? finiteNumber(user.credit) ?? 0
  return {
    id: user.id,
    username: asText(user.username) ?? '',
    isAdmin: Boolean(user.isAdmin),
    credit: total,
    credits: { total, ...creditParts(user), ...creditParts(given) },
  }
}

export function authStateOfSignIn(answer: JsonObject): AuthState {
  const policy = normalizeVersionPolicy(answer.versionPolicy)
  return {
    user: normalizeUser(answer),
    accessToken: asText(answer.accessToken) ?? null,
    accessTokenExpiresAt: asText(answer.accessTokenExpiresAt) ?? null,
    mode: oneOf(answer.mode, LLM_MODES) ?? null,
    liteLlmKey: asText(answer.liteLlmKey) ?? null,
    litellmUrl: asText(answer.litellmUrl) ?? null,
    webUrl: resolveLegacyServerUrl(asText(answer.webUrl)) ?? null,
    globalSettings: asPlainObject(answer.globalSettings),
    searchProviders: asList(answer.searchProviders),
    skills: asList(answer.skills),
    storage: normalizeStorageUsage(answer.storage) ?? null,
    versionPolicy: policy?.level === 'recommended' ? policy : null,
    creditGrants: normalizeCreditGrantList(answer.creditGrants),
    feedback: normalizeFeedbackFlag(answer.feedback),
    avatar: normalizeAvatarState(answer.avatar) ?? createEmptyAvatarState(),
    asr: normalizeAsrQuota(answer.asr),
    allowRemoteAccess: resolveAllowRemoteAccess(answer),
    timezone: normalizeTimezoneSetting(answer.timezone),
  }
}

/** The account of the last run: everything but the secrets comes from the stored record. */
export function restoredAuthState(
  record: JsonObject,
  secrets: Pick<AuthState, 'accessToken' | 'liteLlmKey'>,
): AuthState {
  return {
    ...secrets,
    user: (asPlainObject(record.user) as UserRecord | undefined) ?? null,
    accessTokenExpiresAt: asText(record.accessTokenExpiresAt) ?? null,
    signedInAt: asText(record.signedInAt),
    mode: oneOf(record.mode, LLM_MODES) ?? null,
    litellmUrl: asText(record.litellmUrl) ?? null,
    webUrl: resolveLegacyServerUrl(asText(record.webUrl)) ?? null,
    globalSettings: asPlainObject(record.globalSettings),
    searchProviders: asList(record.searchProviders),
    skills: asList(record.skills),
    storage: normalizeStorageUsage(record.storage) ?? null,
    creditGrants: normalizeCreditGrantList(record.creditGrants),
    feedback: normalizeFeedbackFlag(record.feedback),
    avatar: normalizeAvatarState(record.avatar),
    asr: normalizeAsrQuota(record.asr),
    allowRemoteAccess: resolveAllowRemoteAccess(record),
  }
}

function refreshedUser(user: UserRecord | null, credit: unknown): UserRecord | undefined {
  const given = asPlainObject(credit) ?? { total: credit }
  const total = finiteNumber(given.total)
  if (total === undefined || !user) return undefined
  return { ...user, credit: total, credits: { ...user.credits, total, ...creditParts(given) } }
}

/** What a user refresh changes. Most fields stay as they are when the answer leaves out their key. */
export function authChangesOfRefresh(
  answer: JsonObject,
  user: UserRecord | null,
): Partial<AuthState> {
  const changes: Partial<AuthState> = {}
  const newUser = refreshedUser(user, answer.credit)
  if (newUser) changes.user = newUser
  const storage = normalizeStorageUsage(answer.storage)
  if (storage) changes.storage = storage
  if ('creditGrants' in answer) {
    changes.creditGrants = normalizeCreditGrantList(answer.creditGrants) ?? NO_GRANTS
  }
  if ('feedback' in answer) changes.feedback = normalizeFeedbackFlag(answer.feedback)
  if ('avatar' in answer) {
    changes.avatar = normalizeAvatarState(answer.avatar) ?? createEmptyAvatarState()
  }
  if ('asr' in answer) changes.asr = normalizeAsrQuota(answer.asr)
  if ('timezone' in answer) changes.timezone = normalizeTimezoneSetting(answer.timezone)
  const allowRemoteAccess = resolveAllowRemoteAccess(answer)
  if (allowRemoteAccess !== null) changes.allowRemoteAccess = allowRemoteAccess
  const globalSettings = asPlainObject(answer.globalSettings)
  if (globalSettings) changes.globalSettings = globalSettings
  return changes
}
