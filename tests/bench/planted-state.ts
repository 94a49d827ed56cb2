import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Account } from '../../server/account/accounts'
import { createCore } from '../../server/core/create-core'
import type { ServerCore } from '../../server/core/server-core'
import { provideDemoAccounts } from '../../server/demo/demo-accounts'
import { DEMO_PASSWORD } from '../../server/test-server'

export const SHORT_CHAT = 'A short chat'
export const LONG_CHAT = 'A long chat'

const CHATS = 500
const HOUR_MS = 60 * 60_000
const REPLY = `Here is a plan for **two days**:

1. Take the early train.
2. Walk the ridge path, about 9 km.

| Day | Distance |
| --- | ---: |
| Saturday | 9 km |`

/** The folder of a state that holds the demo accounts, and what `fill` gives to the first. */
export async function plantState(
  fill: (core: ServerCore, account: Account) => void,
): Promise<string> {
  const stateFolder = mkdtempSync(join(tmpdir(), 'orbel-bench-'))
  const core = createCore({
    port: 0,
    stateFolder,
    pages: 'none',
    demoPassword: DEMO_PASSWORD,
    modelPace: 0,
    faults: false,
  })
  await provideDemoAccounts(core)
  const account = core.accounts.find('demo')
  if (!account) throw new Error('There is no demo account.')
  fill(core, account)
  core.state.close()
  return stateFolder
}

const textOf = (n: number) => (n % 2 === 1 ? `Question ${n}` : `${REPLY}\n\nThat was answer ${n}.`)

export const longChatTexts = () => Array.from({ length: 2_000 }, (_, n) => textOf(n + 1))

/** Chats of a user who has written for years. */
export function plantChats({ chats }: ServerCore, account: Account): void {
  let hoursAgo = 0
  const plant = (title: string, messages: number) => {
    const createdAt = new Date(Date.now() - ++hoursAgo * HOUR_MS).toISOString()
    const chat = chats.create(account.id, { title, createdAt })
    for (let n = 1; n <= messages; n++) {
      const content = textOf(n)
      chats.add(
        chat,
        n % 2 === 1
          ? { role: 'user', content, createdAt }
          : {
              role: 'assistant',
              content,
              createdAt,
              finishTime: createdAt,
              turnOutcome: 'complete',
            },
      )
    }
    chat.lastReadOrdinal = messages
    chat.updatedAt = createdAt
    chats.save(chat)
  }
  plant(SHORT_CHAT, 20)
  plant(LONG_CHAT, 2_000)
  for (let n = 1; n <= CHATS; n++) plant(`Chat ${n}`, 4)
}
