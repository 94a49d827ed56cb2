import { randomUUID } from 'node:crypto'
import type { AccountDeletionRequest } from '@/api/account/deletion'
import type { Account } from '../account/accounts'
import { ApiError } from '../core/api-error'
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'

const COOLING_DAYS = 15
const DAY_MS = 24 * 60 * 60 * 1000
const CHECK_INTERVAL_MS = 60 * 60 * 1000

/** Requests to delete the account: it goes after some days unless the user changes their mind. */
export function registerDeletion({ accounts, signedIn, state }: ServerCore): void {
  const nameOf = ({ id }: Account) => `${id}/deletion`
  const requestOf = (account: Account) => state.find<AccountDeletionRequest>(nameOf(account))?.value

  const deleteDueAccounts = () => {
    const now = new Date().toISOString()
    const due = accounts.all().filter((account) => {
      const date = requestOf(account)?.scheduledDeleteAt
      return date !== undefined && date <= now
    })
    for (const account of due) accounts.remove(account)
  }
  deleteDueAccounts()
  state.repeat(CHECK_INTERVAL_MS, deleteDueAccounts)

  signedIn.get('/api/account/deletion-request', (c) => {
    const request = requestOf(c.var.account)
    if (request) return c.json({ request })
    throw new ApiError(404, 'The account is not going to be deleted')
  })

  signedIn.post('/api/account/deletion-request', async (c) => {
    const { account } = c.var
    const { confirm, confirmUsername } = await readBody(c)
    if (confirm !== 'DELETE' && confirmUsername !== account.username) {
      throw new ApiError(400, 'Confirm the deletion with your username', 'CONFIRMATION_MISSING')
    }
    const scheduledDeleteAt = new Date(Date.now() + COOLING_DAYS * DAY_MS).toISOString()
    const record = state.record<AccountDeletionRequest>(nameOf(account), () => ({
      requestId: randomUUID(),
      status: 'pending',
      coolingDays: COOLING_DAYS,
      scheduledDeleteAt,
      cancelUntil: scheduledDeleteAt,
      createdAt: new Date().toISOString(),
    }))
    record.save()
    return c.json({ request: record.value })
  })

  signedIn.post('/api/account/deletion-request/cancel', (c) => {
    if (!requestOf(c.var.account)) throw new ApiError(404, 'There is no request to cancel')
    state.remove(nameOf(c.var.account))
    return c.json({ cancelled: true })
  })
}
