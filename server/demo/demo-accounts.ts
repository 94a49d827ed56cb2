import type { ServerCore } from '../core/server-core'
import { plantDemoChats } from './plant-demo-chats'
import { plantDemoGrants } from './plant-demo-grants'
import { plantDemoNotes } from './plant-demo-notes'
import { plantDemoOrbels } from './plant-demo-orbels'
import { plantDemoSecrets } from './plant-demo-secrets'
import { plantDemoShares } from './plant-demo-shares'

const NAMES = ['demo', 'local']

/** The accounts that every new state folder begins with; areas plant their examples here. */
export async function createDemoAccounts(core: ServerCore): Promise<void> {
  const { accounts, settings } = core
  const password = settings.demoPassword
  if (accounts.all().length > 0) {
    // The console names the password of this start.
    for (const name of NAMES) {
      const known = accounts.find(name)
      if (known) await accounts.changePassword(known, password)
    }
    return
  }
  const demo = await accounts.create({
    username: 'demo',
    email: 'demo@orbel.test',
    phone: '13800138000',
    password,
  })
  plantDemoChats(core, demo)
  plantDemoOrbels(core, demo)
  plantDemoSecrets(core, demo)
  plantDemoGrants(core, demo)
  plantDemoNotes(core, demo)
  const local = await accounts.create({ username: 'local', password, mode: 'direct' })
  plantDemoShares(core, local)
}
