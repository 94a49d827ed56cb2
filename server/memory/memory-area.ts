import { cardPrompt } from '@/engine/card-prompt'
import { mayUse } from '../agent/agent-tool'
import type { ServerCore } from '../core/server-core'
import { OrbelStore } from '../orbels/orbel-store'
import { registerCards } from './card-routes'
import { cardTool } from './card-tool'
import { CardStore } from './cards'
import { Minds } from './mind'
import { registerMinds } from './mind-routes'

const LOOK_MS = 60_000

/** What orbels remember: their files, cards and dreams. */
export function registerMemory(core: ServerCore): void {
  const { accounts, chats, instructions, state, tools, toolRules } = core
  const orbels = new OrbelStore(core)
  const minds = new Minds(core, orbels)
  const cards = new CardStore(state)
  chats.onNotice((notice) => minds.learnFrom(notice))
  registerMinds(core, orbels, minds)
  registerCards(core, orbels, cards)
  const tool = cardTool(cards, orbels)
  tools.push(tool)
  toolRules.push((toolName, chat) => toolName !== tool.name || orbels.keeperOf(chat) !== undefined)
  instructions.push((chat) => {
    const account = accounts.all().find(({ id }) => id === chat.accountId)
    // Not where others write, or read the answers.
    if (!account || !mayUse('memory.read', chat, core)) return undefined
    return cardPrompt(cards.all(account), orbels.active(account), orbels.keeperOf(chat))
  })

  for (const account of accounts.all()) minds.endActivities(account)
  state.repeat(LOOK_MS, () => {
    for (const account of accounts.all()) {
      for (const orbel of orbels.active(account)) minds.dreamIfDue(account, orbel)
    }
  })
}
