import type { ServerCore } from '../core/server-core'
import { plantDemoChats } from './plant-demo-chats'

/** The accounts that every new state folder begins with; areas plant their examples here. */
export async function createDemoAccounts(core: ServerCore): Promise<void> {
  const { accounts, settings } = core
  if (accounts.all().length > 0) return
  const password = settings.demoPassword
  const demo = await accounts.create({
    username: 'demo',
    email: 'demo@orbel.test',
    phone: '13800138000',
    password,
  })
  plantDemoChats(core, demo)
  await accounts.create({ username: 'local', password, mode: 'direct' })
}
