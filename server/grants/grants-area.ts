import type { Context } from 'hono'
import type { LocalizedText } from '@/api/orbels/cloud-orbel-catalog'
import type { Account } from '../account/accounts'
import { creditsOf } from '../account/sign-in-answer'
import { ApiError } from '../core/api-error'
import { inUserLanguage } from '../core/pages/language'
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { GrantStore, type StoredGrant } from './grant-store'

const inLanguage = (c: Context, { en, zh }: LocalizedText) => inUserLanguage(c, en, zh)

function offerAnswer(c: Context, grant: StoredGrant) {
  const { id, amount, accountType, claimDeadline, priority, dismissed, uiStyle } = grant
  const summary = inLanguage(c, grant.summary)
  return { id, summary, amount, accountType, claimDeadline, priority, dismissed, uiStyle }
}

function detailAnswer(c: Context, grant: StoredGrant) {
  const { claimWindowStart, issuedAt, status, campaignId } = grant
  const detail = { title: inLanguage(c, grant.title), body: inLanguage(c, grant.body) }
  return { ...offerAnswer(c, grant), detail, claimWindowStart, issuedAt, status, campaignId }
}

/** Gifts of credits: which ones wait for the user, claiming one, and no more reminders of it. */
export function registerGrants(core: ServerCore): void {
  const { accounts, signedIn } = core
  const grants = new GrantStore(core)

  const find = (account: Account, id: string) => {
    const grant = grants.recordOf(account).value.find((known) => known.id === id)
    if (grant) return grant
    throw new ApiError(404, 'There is no such reward', 'CLAIM_NOT_FOUND')
  }

  const remindersFor = (account: Account, c: Context) =>
    grants
      .offersTo(account)
      .filter(({ dismissed }) => !dismissed)
      .map((grant) => offerAnswer(c, grant))

  accounts.addFact('creditGrants', (account, c) => {
    const items = remindersFor(account, c)
    return { count: items.length, items }
  })

  signedIn.get('/api/client/credit-grants', (c) => {
    const { account } = c.var
    if (!c.req.query('includeDismissed')) return c.json({ items: remindersFor(account, c) })
    return c.json({ items: grants.offersTo(account).map((grant) => offerAnswer(c, grant)) })
  })

  signedIn.get('/api/client/credit-grants/:id', (c) =>
    c.json(detailAnswer(c, find(c.var.account, c.req.param('id')))),
  )

  signedIn.post('/api/client/credit-grants/:id/claim', (c) => {
    const { account } = c.var
    const grant = find(account, c.req.param('id'))
    const now = new Date().toISOString()
    if (grant.status === 'claimed') {
      throw new ApiError(409, 'You have claimed this reward already', 'CLAIM_ALREADY_DONE')
    }
    if (grant.claimWindowStart > now) {
      const text = inUserLanguage(c, 'This reward opens later', '该奖励尚未开放领取')
      throw new ApiError(403, text, 'CLAIM_NOT_YET')
    }
    if (grant.claimDeadline <= now) {
      throw new ApiError(410, 'This reward has expired', 'CLAIM_EXPIRED')
    }
    const { amount, accountType } = grant
    grant.status = 'claimed'
    grants.recordOf(account).save()
    accounts.addCredits(account, accountType, amount)
    const credit = creditsOf(account)
    return c.json({
      success: true,
      alreadyClaimed: false,
      granted: { amount, accountType },
      credit,
    })
  })

  signedIn.post('/api/client/credit-grants/:id/dismiss', async (c) => {
    const { account } = c.var
    const grant = find(account, c.req.param('id'))
    if ((await readBody(c)).action !== 'never_remind') {
      throw new ApiError(400, 'The only action is "never_remind"')
    }
    grant.dismissed = true
    grants.recordOf(account).save()
    return c.json({ success: true })
  })
}
