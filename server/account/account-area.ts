import { ApiError } from '../core/api-error'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { createDemoAccounts } from './demo-accounts'

/** Sign-in, registration, the account record, models, devices and health. */
export async function registerAccount(core: ServerCore): Promise<void> {
  const { accounts, open, signedIn } = core
  await createDemoAccounts(core)

  open.post('/api/client/login', async (c) => {
    const body = await readBody(c)
    const account = await accounts.checkPassword(
      requiredText(body, 'username'),
      requiredText(body, 'password'),
    )
    if (!account) throw new ApiError(401, 'Wrong username or password', 'INVALID_CREDENTIALS')
    const { modelKey, ...secrets } = accounts.signIn(account, requiredText(body, 'deviceId'))
    return c.json({
      user: { id: account.id, username: account.username, isAdmin: false },
      ...secrets,
      mode: account.mode,
      liteLlmKey: modelKey,
      ...accounts.factsOf(account),
    })
  })

  signedIn.get('/api/client/me', (c) => c.json(accounts.factsOf(c.var.account)))
}
