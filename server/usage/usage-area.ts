/*
 * Adds the byte counts that a signed-in device reports to totals kept for its account, and
 * acknowledges the report.
 */
import { wholeCount } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'

/** How many bytes the notes sync of an account has moved. */
export function registerUsage({ signedIn, state }: ServerCore): void {
  signedIn.post('/api/client/usage/report', async (c) => {
    const body = await readBody(c)
    const uploadBytes = wholeCount(body.uploadBytes)
    const downloadBytes = wholeCount(body.downloadBytes)
    // Checked before the record is touched, so a report with one bad count changes neither total.
    // A count of 0 passes, since only undefined is refused.
    if (uploadBytes === undefined || downloadBytes === undefined) {
      throw new ApiError(400, '"uploadBytes" and "downloadBytes" must be numbers')
    }
    const { value, save } = state.record(`${c.var.account.id}/traffic`, () => ({
      uploadBytes: 0,
      downloadBytes: 0,
    }))
    // Reports are increments, not totals: 1000 and then 500 uploaded bytes make 1500.
    value.uploadBytes += uploadBytes
    value.downloadBytes += downloadBytes
    save()
    return c.json({ acknowledged: true })
  })
}
