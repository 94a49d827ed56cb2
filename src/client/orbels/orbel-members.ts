import { createImConnectorsFacade } from '@/api/connectors/im-connectors'
import type { Account } from '../account/account'
import type { OrbelHomeChatMembers } from '../chat-actions/orbel-home-chats'
import type { ChatBook } from '../chats/chat-book'
import type { Appearance } from '../settings/appearance'
import { cloudOrbelMembers } from './cloud-orbels'
import { memoryCardMembers } from './memory-cards'
import { NewOrbel } from './new-orbel'
import { orbelLifecycleMembers } from './orbel-lifecycle'
import { OrbelRoster } from './orbel-roster'

interface OrbelParts {
  account: Account
  appearance: Appearance
  chats: ChatBook
  homes: OrbelHomeChatMembers
}

export type OrbelMembers = ReturnType<typeof orbelMembers>

/** What the screens may do with the account's orbels, and with what is connected to them. */
export function orbelMembers({ account, appearance, chats, homes }: OrbelParts) {
  const roster = new OrbelRoster(account, appearance)
  const lifecycle = orbelLifecycleMembers(account, chats, appearance, roster, homes)
  return {
    ...cloudOrbelMembers(account, appearance, roster),
    ...lifecycle,
    newOrbel: new NewOrbel(account, lifecycle.createCloudOrbel),
    ...memoryCardMembers(account, chats),
    imConnectors: createImConnectorsFacade(() => account.requireCloudAuth()),
  }
}
