import {
  asBoolean,
  asPlainObject,
  asText,
  nonEmptyTrimmed,
  wholeCount,
} from '@/foundation/values/json-values'
import type { CloudAuth } from '../http/client-headers'
import { answerOrThrow, requestCloud } from '../http/cloud-request'
import { serverErrorText } from '../http/http-result'
import {
  CLOUD_BUTLER_BUILTIN_KEY,
  type CloudOrbelRecord,
  normalizeCloudOrbelRecord,
} from './cloud-orbel-records'
import { CloudOrbelApiError, orbelsPath } from './cloud-orbel-request'

const DAILY_LIMIT = 'BUTLER_DAILY_LIMIT'

/** How many turns a day the butler takes, and how many it took. */
export interface ButlerQuota {
  used: number
  limit: number
  day?: string
}

/** The user's default orbel. */
export interface CloudButlerState {
  orbel: CloudOrbelRecord
  homeSessionId: string
  quota?: ButlerQuota
  created?: boolean
}

const butlerPath = () => `${orbelsPath()}/butler`

/** Null when the account has no butler yet. */
export async function fetchCloudButler(
  auth: CloudAuth,
  { locale }: { locale?: string } = {},
): Promise<CloudButlerState | null> {
  const path = butlerPath() + (locale ? `?locale=${locale}` : '')
  const result = await requestCloud(auth, 'GET', path)
  if (result.status === 404) return null
  return normalizeCloudButlerState(answerOrThrow(result, CloudOrbelApiError), 'get-butler')
}

/** Makes the butler when there is none. */
export async function postEnsureCloudButler(
  auth: CloudAuth,
  { locale }: { locale?: string } = {},
): Promise<CloudButlerState> {
  const result = await requestCloud(auth, 'POST', butlerPath(), { locale })
  const code = asText(asPlainObject(result.data)?.code)
  if (!result.ok && (result.status === 429 || code === DAILY_LIMIT)) {
    const text = serverErrorText(result.data) ?? 'Cloud Butler daily turn limit reached'
    throw new CloudOrbelApiError(text, result.status || 429, code || DAILY_LIMIT)
  }
  const butler = normalizeCloudButlerState(
    answerOrThrow(result, CloudOrbelApiError),
    'ensure-butler',
  )
  if (butler) return butler
  throw new CloudOrbelApiError('Invalid cloud Butler ensure response', result.status)
}

function normalizeCloudButlerState(
  answer: Record<string, unknown>,
  operation: string,
): CloudButlerState | null {
  if (answer.orbel === undefined || answer.orbel === null) return null
  const orbel = normalizeCloudOrbelRecord(answer.orbel)
  const invalid = (reason: string) =>
    new CloudOrbelApiError(`Invalid cloud Butler payload (${operation}: ${reason})`, 0)
  if (typeof orbel === 'string') throw invalid(orbel)
  const homeSessionId = nonEmptyTrimmed(answer.homeSessionId) ?? orbel.homeSessionId
  if (!homeSessionId) throw invalid('missing homeSessionId')
  return {
    orbel: {
      ...orbel,
      kind: 'butler',
      builtinKey: orbel.builtinKey ?? CLOUD_BUTLER_BUILTIN_KEY,
      homeSessionId,
    },
    homeSessionId,
    quota: readQuota(answer.quota),
    created: asBoolean(answer.created),
  }
}

function readQuota(value: unknown): ButlerQuota | undefined {
  if (value === undefined || value === null) return undefined
  const quota = asPlainObject(value)
  return {
    used: wholeCount(quota?.used) ?? 0,
    limit: wholeCount(quota?.limit) ?? 0,
    day: nonEmptyTrimmed(quota?.day) ?? nonEmptyTrimmed(quota?.dayKey),
  }
}
