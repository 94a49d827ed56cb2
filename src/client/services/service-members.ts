import type { Account } from '../account/account'
import type { OpenOutsideMembers } from '../notes/open-outside'
import { avatarUrlMembers } from './avatar-urls'
import { browserEgressMembers } from './browser-egress'
import { creditGrantMembers } from './credit-grants'
import { feedbackMembers } from './feedback'
import { miniprogHostMembers } from './miniprog-host'
import { secretMembers } from './secrets'

interface ServiceParts {
  account: Account
  refreshUserData: () => Promise<unknown>
  outside: OpenOutsideMembers
}

export type ServiceMembers = ReturnType<typeof serviceMembers>

/** What the server does for an account besides chats, notes and orbels. */
export function serviceMembers({ account, refreshUserData, outside }: ServiceParts) {
  return {
    ...creditGrantMembers(account, refreshUserData),
    ...feedbackMembers(account),
    ...secretMembers(account),
    ...browserEgressMembers(account),
    ...avatarUrlMembers(account),
    ...miniprogHostMembers(account, outside),
  }
}
