import type { Account } from '../account/accounts'
import type { ServerCore } from '../core/server-core'
import { type Campaign, GrantStore } from '../grants/grant-store'

const CAMPAIGNS: Campaign[] = [
  {
    id: 'feedback-thanks',
    summary: { en: 'Thank you for your feedback', zh: '感谢你的反馈' },
    title: { en: 'You helped us find a bug', zh: '你帮我们发现了一个问题' },
    body: {
      en: 'Your report about lost drafts was right, and it is mended now. Please take these credits as our thanks.',
      zh: '你反馈的草稿丢失问题确实存在，现在已经修好。这些点数聊表谢意。',
    },
    amount: 20,
    accountType: 'monthly',
    uiStyle: 'silent',
    closesInDays: 14,
  },
  {
    id: 'spring',
    summary: { en: 'Spring credits, from next week', zh: '春季点数，下周开放' },
    title: { en: 'Spring credits', zh: '春季点数' },
    body: {
      en: 'You can claim these from next week on.',
      zh: '下周起可以领取。',
    },
    amount: 100,
    accountType: 'monthly',
    uiStyle: 'silent',
    opensInDays: 7,
    closesInDays: 37,
  },
]

/** Beside the welcome gift: a reward to claim at once and one that is not open yet. */
export function plantDemoGrants(core: ServerCore, account: Account): void {
  const grants = new GrantStore(core)
  for (const campaign of CAMPAIGNS) grants.issue(account, campaign)
}
