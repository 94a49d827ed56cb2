/*
 * Reads an untyped storage answer into a checked record and writes such a record as one line of
 * text. If one of the two required byte counts can't be read, the whole record is refused, while
 * an unreadable optional field is merely undefined.
 */
import { formatByteSize } from '@/foundation/values/byte-sizes'
import { asText, isRecord, nonEmptyTrimmed } from '@/foundation/values/json-values'

/** How much of the account's cloud storage is taken. */
export interface StorageUsage {
  tier?: string
  usedBytes: number
  totalBytes: number
  freeBytes?: number
  usagePercent?: number
  fileCount?: number
  vaultCount?: number
  /** Larger files are not synced. */
  maxSyncFileBytes?: number
}

export function normalizeStorageUsage(value: unknown): StorageUsage | undefined {
  if (!isRecord(value)) return undefined
  // Null counts as 0 bytes; a missing or blank count becomes undefined and ends the reading below.
  const [usedBytes, totalBytes] = [value.usedBytes, value.totalBytes].map((bytes) =>
    bytes === null ? 0 : readNumber(bytes),
  )
  if (usedBytes === undefined || totalBytes === undefined) return undefined
  // Rounding comes before the test for a positive limit: 0.5 becomes 0 and is dropped, and never
  // stands as a limit of 0 bytes.
  const maxSyncFileBytes = Math.floor(readNumber(value.maxSyncFileBytes) ?? 0)
  return {
    tier: asText(value.tier),
    usedBytes,
    totalBytes,
    freeBytes: readNumber(value.freeBytes),
    usagePercent: readNumber(value.usagePercent),
    fileCount: readNumber(value.fileCount),
    vaultCount: readNumber(value.vaultCount),
    maxSyncFileBytes: maxSyncFileBytes > 0 ? maxSyncFileBytes : undefined,
  }
}

/** Some servers write large numbers as texts. */
function readNumber(value: unknown): number | undefined {
  // `Number('')` is 0, so blank text has to become NaN first.
  const number = typeof value === 'number' ? value : Number(nonEmptyTrimmed(value) ?? Number.NaN)
  return Number.isFinite(number) ? number : undefined
}

export function formatStorageUsage(usage: StorageUsage | null | undefined): string {
  if (!usage || usage.totalBytes <= 0) return '—'
  const { usedBytes, totalBytes } = usage
  // Only the computed share is capped at 100; one that came with the record is shown as it is.
  const percent = usage.usagePercent ?? Math.min(100, (usedBytes / totalBytes) * 100)
  return `${formatByteSize(usedBytes)} / ${formatByteSize(totalBytes)} (${percent.toFixed(1)}%)`
}
