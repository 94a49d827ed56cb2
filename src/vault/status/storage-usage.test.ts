/*
 * Gives loosely typed records to the reader and ready ones to the formatter, and compares each
 * result with an exact expectation.
 */
import { expect, test } from 'vitest'
import { formatStorageUsage, normalizeStorageUsage } from './storage-usage'

const GB = 1024 ** 3

test.each([
  [
    { usedBytes: '100', totalBytes: 1000, maxSyncFileBytes: 10485760.7, tier: 'free' },
    { usedBytes: 100, totalBytes: 1000, maxSyncFileBytes: 10485760, tier: 'free' },
  ],
  [
    { usedBytes: 1, totalBytes: 2, maxSyncFileBytes: 0.5 },
    { usedBytes: 1, totalBytes: 2 },
  ],
  [
    { usedBytes: null, totalBytes: 2 },
    { usedBytes: 0, totalBytes: 2 },
  ],
  [{ usedBytes: 100 }, undefined],
  [{ usedBytes: ' ', totalBytes: 1000 }, undefined],
  [null, undefined],
])('reads %j', (value, expected) => {
  // `toEqual` passes over keys that hold undefined, so the expected objects can leave out optional
  // fields.
  expect(normalizeStorageUsage(value)).toEqual(expected)
})

test.each([
  [{ usedBytes: 3 * GB, totalBytes: 2 * GB }, '3.00 GB / 2.00 GB (100.0%)'],
  [{ usedBytes: 1536, totalBytes: 2 * GB, usagePercent: 12.34 }, '1.5 KB / 2.00 GB (12.3%)'],
  [{ usedBytes: 5, totalBytes: 0 }, '—'],
  [null, '—'],
])('shows %j', (usage, expected) => {
  // 3 GB of 2 GB would be 150%, but a computed share stops at 100.0%.
  expect(formatStorageUsage(usage)).toBe(expected)
})
