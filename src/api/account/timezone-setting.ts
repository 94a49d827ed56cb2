import { isRecord, nonEmptyTrimmed } from '@/foundation/values/json-values'

export interface TimezoneSetting {
  timezone: string | null
  shareTimezoneWithModel: boolean
}

export function normalizeTimezoneSetting(value: unknown): TimezoneSetting | null {
  if (!isRecord(value)) return null
  const shared = value.shareTimezoneWithModel
  return {
    timezone: nonEmptyTrimmed(value.timezone) ?? null,
    shareTimezoneWithModel: typeof shared !== 'object' && Boolean(shared),
  }
}
