/*
 * Pins down which spellings and wrappers of a deletion request are understood, when an answer
 * holds none, and how its date is worded in English and Chinese.
 */
import { expect, test } from 'vitest'
import { formatDeletionDate, normalizeAccountDeletionRequest } from './deletion'

test('reads a request wherever and however the server writes it', () => {
  expect(
    normalizeAccountDeletionRequest({ deletion_request: { id: ' r1 ', cooling_days: '7' } }),
  ).toEqual({ requestId: 'r1', status: 'pending', coolingDays: 7 })
  // 'soon' is no number, so `cooling_days` is used although `coolingDays` is looked at first;
  // `purge_at` fills `scheduledDeleteAt`.
  expect(
    normalizeAccountDeletionRequest({
      requestId: 'r2',
      status: 'cancelled',
      coolingDays: 'soon',
      cooling_days: 3,
      purge_at: '2027-01-08T00:00:00Z',
    }),
  ).toEqual({
    requestId: 'r2',
    status: 'cancelled',
    coolingDays: 3,
    scheduledDeleteAt: '2027-01-08T00:00:00Z',
  })
})

test.each([[null], [[]], [{}], [{ request: { status: 'pending' } }]])(
  'finds no request in %j',
  (answer) => expect(normalizeAccountDeletionRequest(answer)).toBeNull(),
)

test('tells the date in the reader’s language, or what is known of it', () => {
  // Built from local time, so that 09:05 is expected in whatever time zone the test runs.
  const date = new Date(2027, 0, 8, 9, 5).toISOString()
  // `\s`, because the locale data may put a narrow no-break space before AM.
  expect(formatDeletionDate(date, 'en')).toMatch(/^Jan 8, 2027, 09:05\sAM$/)
  expect(formatDeletionDate(date, 'zh')).toBe('2027年1月8日 09:05')
  expect(formatDeletionDate('next week', 'en')).toBe('next week')
  expect(formatDeletionDate(undefined, 'en')).toBe('(pending)')
  expect(formatDeletionDate('', 'zh')).toBe('（待定）')
})
