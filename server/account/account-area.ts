import packageJson from '../../package.json' with { type: 'json' }
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { modelList } from '../model/model-list'
import { readDevice } from './device'
import { registerEmailRegistration } from './email-registration-routes'
import { accountAnswer } from './sign-in-answer'
import { registerSignIn } from './sign-in-routes'
import { SmsCodes } from './sms-codes'

/** Sign-in, registration, the account record, models, devices and health. */
export function registerAccount(core: ServerCore): void {
  const { accounts, open, signedIn, settings } = core
  registerSignIn(core, new SmsCodes())
  registerEmailRegistration(core)

  signedIn.get('/api/client/me', (c) => c.json(accountAnswer(core, c, c.var.account)))

  signedIn.get('/api/client/models', (c) =>
    c.json({ models: modelList(settings), searchProviders: [] }),
  )

  signedIn.post('/api/client/devices', async (c) => {
    const { login } = c.var
    const device = readDevice({ ...(await readBody(c)), deviceId: login.deviceId })
    accounts.describeDevice(login, device)
    return c.json(device)
  })

  open.get('/api/health', (c) => {
    c.header('X-Orbel-Version', packageJson.version)
    return c.json({ ok: true })
  })

  // The pages come from this very server, so there is never a newer version.
  open.get('/api/client/updates/check', (c) => c.json({ update: null }))
}
