import type { Account } from '../account/accounts'
import type { ServerCore } from '../core/server-core'
import { ShareStore } from '../shares/share-store'

const RECIPE = `Bread that needs no kneading:

1. Stir 450 g flour, 10 g salt, 2 g dry yeast and 350 ml water. Cover.
2. Leave it for **eighteen hours**. Time does the kneading.
3. Fold it twice, let it rest for an hour.
4. Bake it in a hot pot at 240 °C: thirty minutes with the lid, fifteen without.`

/** Conversations that somebody else shared; the pages /s/{token}?fork=1 continue them. */
export function plantDemoShares(core: ServerCore, owner: Account): void {
  const { chats } = core
  const shares = new ShareStore(core)
  const chat = chats.create(owner.id, { title: 'Bread without kneading' })
  chats.add(chat, { role: 'user', content: 'Can I bake good bread without kneading?' })
  chats.add(chat, { role: 'assistant', content: RECIPE, turnOutcome: 'complete' })
  shares.add(chat, { token: 'bread-without-kneading' })
  shares.add(chat, { token: 'bread-read-only', allowFork: false })
  shares.add(chat, { token: 'bread-under-review', underReview: true })
  chats.remove(chat)
}
