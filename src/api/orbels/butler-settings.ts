import {
  asBoolean,
  asPlainObject,
  asText,
  finiteNumber,
  type JsonObject,
  oneOf,
  positiveNumber,
} from '@/foundation/values/json-values'
import type { CloudAuth } from '../http/client-headers'
import { ApiCallError, answerOrThrow, requestCloud } from '../http/cloud-request'

const SETTINGS_PATH = '/api/client/orbels/butler/settings'

/** How much of the user's world the butler sees beyond the chat. */
export interface ButlerObservation {
  observeLevel: 'off' | 'light' | 'deep'
  /** The user's computers report their orbels and tasks. */
  inspectDevices: boolean
  observeTasks?: boolean
  observeGroups?: boolean
  proactiveMode?: string
}

export interface ButlerSettings {
  settings: ButlerObservation
  limits: {
    deviceInspection: {
      enabled: boolean
      intervalHours: number
      turnThreshold: number
      minGapMinutes: number
      dailyMaxPerDevice?: number
      dailyPostsPerDevice?: number
    }
  }
}

export class CloudButlerSettingsError extends ApiCallError {
  override readonly name = 'CloudButlerSettingsError'
}

/** Null when the account has no butler settings yet. */
export async function fetchButlerSettings(auth: CloudAuth): Promise<ButlerSettings | null> {
  const result = await requestCloud(auth, 'GET', SETTINGS_PATH)
  if (result.status === 404) return null
  return normalizeButlerSettings(answerOrThrow(result, CloudButlerSettingsError))
}

export async function patchButlerSettings(
  auth: CloudAuth,
  settings: Partial<ButlerObservation>,
): Promise<ButlerSettings> {
  const result = await requestCloud(auth, 'PATCH', SETTINGS_PATH, settings)
  return normalizeButlerSettings(answerOrThrow(result, CloudButlerSettingsError))
}

export function normalizeButlerSettings(answer: JsonObject): ButlerSettings {
  const settings = asPlainObject(answer.settings)
  const inspection = asPlainObject(asPlainObject(answer.limits)?.deviceInspection)
  const observeLevel = oneOf(settings?.observeLevel, ['off', 'light', 'deep']) ?? 'light'
  const inspectDevices = settings?.inspectDevices !== false
  return {
    settings: {
      observeLevel,
      inspectDevices,
      observeTasks: asBoolean(settings?.observeTasks),
      observeGroups: asBoolean(settings?.observeGroups),
      proactiveMode: asText(settings?.proactiveMode),
    },
    limits: {
      deviceInspection: {
        enabled: asBoolean(inspection?.enabled) ?? (observeLevel !== 'off' && inspectDevices),
        intervalHours: positiveNumber(inspection?.intervalHours) ?? 6,
        turnThreshold: positiveNumber(inspection?.turnThreshold) ?? 20,
        minGapMinutes: positiveNumber(inspection?.minGapMinutes) ?? 120,
        dailyMaxPerDevice: finiteNumber(inspection?.dailyMaxPerDevice),
        dailyPostsPerDevice: finiteNumber(inspection?.dailyPostsPerDevice),
      },
    },
  }
}
