import type { ServerCore } from '../core/server-core'
import { plantDemoChats } from './plant-demo-chats'
import { plantDemoComputers } from './plant-demo-computers'
import { plantDemoGrants } from './plant-demo-grants'
import { plantDemoNotes } from './plant-demo-notes'
import { plantDemoOrbels } from './plant-demo-orbels'
import { plantDemoSecrets } from './plant-demo-secrets'
import { plantDemoShares } from './plant-demo-shares'

const DEMO = 'demo'
const LOCAL = 'local'

/** The accounts of every state folder; their password is always the one that the console names. */
export async function provideDemoAccounts(core: ServerCore): Promise<void> {
  if (core.accounts.all().length > 0) await renewPasswords(core)
  else await createAccounts(core)
  for (const name of [DEMO, LOCAL]) {
    const account = core.accounts.find(name)
    if (account) plantDemoComputers(core, account)
  }
}

async function renewPasswords({ accounts, settings }: ServerCore): Promise<void> {
  for (const name of [DEMO, LOCAL]) {
    const account = accounts.find(name)
    if (account) await accounts.changePassword(account, settings.demoPassword)
  }
}

/** Areas plant their examples here. */
async function createAccounts(core: ServerCore): Promise<void> {
  const { accounts, settings } = core
  const password = settings.demoPassword
  const demo = await accounts.create({
    username: DEMO,
    email: 'demo@orbel.test',
    phone: '13800138000',
    password,
  })
  plantDemoChats(core, demo)
  plantDemoOrbels(core, demo)
  plantDemoSecrets(core, demo)
  plantDemoGrants(core, demo)
  plantDemoNotes(core, demo)
  const local = await accounts.create({ username: LOCAL, password, mode: 'direct' })
  plantDemoShares(core, local)
}
