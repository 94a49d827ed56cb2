import type { ServerCore } from '../core/server-core'

/** The accounts that every new state folder begins with. */
export async function createDemoAccounts({ accounts, settings }: ServerCore): Promise<void> {
  if (accounts.all().length > 0) return
  const password = settings.demoPassword
  await accounts.create({ username: 'demo', email: 'demo@orbel.test', password })
  await accounts.create({ username: 'local', password, mode: 'direct' })
}
