import { randomUUID } from 'node:crypto'
import type { CreditAccountType, CreditGrantOffer } from '@/api/grants/credit-grant-records'
import type { LocalizedText } from '@/api/orbels/cloud-orbel-catalog'
import type { Account } from '../account/accounts'
import type { ServerCore } from '../core/server-core'
import type { StateRecord } from '../core/state/state-folder'

const DAY_MS = 24 * 60 * 60 * 1000

/** Credits offered to many accounts; each gets a grant of its own. */
export interface Campaign {
  id: string
  summary: LocalizedText
  title: LocalizedText
  body: LocalizedText
  amount: number
  accountType: CreditAccountType
  uiStyle: NonNullable<CreditGrantOffer['uiStyle']>
  priority?: number
  opensInDays?: number
  closesInDays: number
}

export interface StoredGrant extends Campaign {
  campaignId: string
  issuedAt: string
  claimWindowStart: string
  claimDeadline: string
  status: 'pending' | 'claimed'
  dismissed: boolean
}

const WELCOME: Campaign = {
  id: 'welcome',
  summary: { en: 'A gift to get you started', zh: '新用户见面礼' },
  title: { en: 'Welcome to Orbel', zh: '欢迎使用 Orbel' },
  body: {
    en: 'Here are some credits for your first conversations. They do not expire once you have claimed them.',
    zh: '送你一些点数，用来开始最初的几次对话。领取后长期有效。',
  },
  amount: 50,
  accountType: 'permanent',
  uiStyle: 'banner',
  closesInDays: 30,
}

/** The grants of each account. Everybody begins with a welcome gift. */
export class GrantStore {
  constructor(private readonly core: Pick<ServerCore, 'state'>) {}

  recordOf({ id }: Account): StateRecord<StoredGrant[]> {
    const { state } = this.core
    const known = state.find<StoredGrant[]>(`${id}/grants`)
    if (known) return known
    const begun = state.record(`${id}/grants`, () => [issue(WELCOME)])
    begun.save()
    return begun
  }

  issue(account: Account, campaign: Campaign): void {
    const record = this.recordOf(account)
    record.value.push(issue(campaign))
    record.save()
  }

  /** What can still be claimed, now or later. */
  offersTo(account: Account): StoredGrant[] {
    const now = new Date().toISOString()
    return this.recordOf(account).value.filter(
      (grant) => grant.status === 'pending' && grant.claimDeadline > now,
    )
  }
}

function issue(campaign: Campaign): StoredGrant {
  const inDays = (days: number) => new Date(Date.now() + days * DAY_MS).toISOString()
  return {
    ...campaign,
    id: randomUUID(),
    campaignId: campaign.id,
    issuedAt: inDays(0),
    claimWindowStart: inDays(campaign.opensInDays ?? 0),
    claimDeadline: inDays(campaign.closesInDays),
    status: 'pending',
    dismissed: false,
  }
}
