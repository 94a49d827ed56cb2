/*
 * Turns a server's answer about account deletion into one fixed shape, and words its date for the
 * user. The normalizer first finds the record, wrapped or bare, then looks for most fields under
 * several spellings, where the first usable value wins. Without an id there is no request, and the
 * result is null.
 */
import { dateTimeFormatFor } from '@/foundation/time/intl-formats'
import { isRecord, type JsonObject, nonEmptyTrimmed } from '@/foundation/values/json-values'

/** The account goes away at `scheduledDeleteAt` unless the user withdraws before `cancelUntil`. */
export interface AccountDeletionRequest {
  requestId: string
  status: string
  coolingDays?: number
  scheduledDeleteAt?: string
  cancelUntil?: string
  createdAt?: string
}

export function normalizeAccountDeletionRequest(answer: unknown): AccountDeletionRequest | null {
  if (!isRecord(answer)) return null
  const wrapped = [answer.request, answer.deletionRequest, answer.deletion_request]
  // A wrapper that isn't a record is passed over; when none is left, the answer itself is taken
  // for the request.
  const request = wrapped.find(isRecord) ?? answer
  const requestId = firstText(request, ['requestId', 'request_id', 'id'])
  if (!requestId) return null
  return {
    requestId,
    status: firstText(request, ['status']) ?? 'pending',
    coolingDays: [request.coolingDays, request.cooling_days].map(readNumber).find(Number.isFinite),
    scheduledDeleteAt: firstText(request, [
      'scheduledDeleteAt',
      'scheduled_delete_at',
      'purgeAt',
      'purge_at',
    ]),
    cancelUntil: firstText(request, ['cancelUntil', 'cancel_until']),
    createdAt: firstText(request, ['createdAt', 'created_at']),
  }
}

/**
 * Trims before it chooses: ' r1 ' gives 'r1', and a blank text counts as absent, so the next name
 * gets its turn.
 */
function firstText(record: JsonObject, names: string[]): string | undefined {
  return names.map((name) => nonEmptyTrimmed(record[name])).find(Boolean)
}

/**
 * NaN stands for "no number", which the caller's `Number.isFinite` skips: '7' gives 7, while
 * 'soon' gives NaN and leaves the choice to the other spelling.
 */
function readNumber(value: unknown): number {
  return Number(nonEmptyTrimmed(value) ?? (typeof value === 'number' ? value : Number.NaN))
}

export function formatDeletionDate(date: string | undefined, locale: 'en' | 'zh'): string {
  if (!date) return locale === 'zh' ? '（待定）' : '(pending)'
  const time = new Date(date)
  // Text that is no date is shown as it came; formatting an invalid `Date` would throw a
  // RangeError.
  if (Number.isNaN(time.getTime())) return date
  return dateTimeFormatFor(locale, {
    year: 'numeric',
    month: 'short',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  }).format(time)
}
