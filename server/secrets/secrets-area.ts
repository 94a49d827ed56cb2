import { oneOf } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { registerSecretAnswers } from './secret-answer-routes'
import { mayImportSomewhere } from './secret-imports'
import { secretTools } from './secret-tools'
import { SecretVault } from './secret-vault'

/** From this many warnings on, the user is offered to switch them off. */
const MUTE_OFFER_AFTER = 3

const fromSettings = () => ({ via: 'settings', at: new Date().toISOString() })

/** Cloud secrets, the places where some leaked, and how agents ask for new ones. */
export function registerSecrets(core: ServerCore): void {
  const { signedIn, tools } = core
  const vault = new SecretVault(core)
  tools.push(...secretTools(core, vault))
  registerSecretAnswers(core, vault)

  const warningsOf = (accountId: string) => ({
    ...vault.recordOf(accountId).value.warnings,
    muteOfferAfter: MUTE_OFFER_AFTER,
  })

  signedIn.get('/api/client/secrets', (c) => {
    const { id } = c.var.account
    return c.json({
      vaultAvailable: true,
      secrets: vault.list(id),
      leaks: vault.recordOf(id).value.leaks,
      pasteWarning: warningsOf(id),
      importAutoApprove: mayImportSomewhere(core, vault, id),
    })
  })

  signedIn.get('/api/client/secrets/paste-warnings', (c) => c.json(warningsOf(c.var.account.id)))

  signedIn.put('/api/client/secrets/paste-warnings', async (c) => {
    const record = vault.recordOf(c.var.account.id)
    record.value.warnings.muted = (await readBody(c)).muted === true
    record.save()
    return c.json(warningsOf(c.var.account.id))
  })

  signedIn.post('/api/client/secrets/paste-warnings', async (c) => {
    const { decision, mute } = await readBody(c)
    if (decision !== 'send' && decision !== 'cancel') {
      throw new ApiError(400, '"decision" must be "send" or "cancel"')
    }
    const { value, save } = vault.recordOf(c.var.account.id)
    value.warnings.count += 1
    if (mute === true) value.warnings.muted = true
    save()
    return c.json(warningsOf(c.var.account.id))
  })

  signedIn.put('/api/client/secrets/import-prefs', async (c) => {
    const record = vault.recordOf(c.var.account.id)
    const autoApprove = (await readBody(c)).autoApprove === true
    record.value.importAutoApprove = autoApprove
    if (!autoApprove) record.value.trustedChats = []
    record.save()
    return c.json({ autoApprove })
  })

  signedIn.patch('/api/client/secrets/leaks/:id', async (c) => {
    const record = vault.recordOf(c.var.account.id)
    const leak = record.value.leaks.find(({ id }) => id === c.req.param('id'))
    const status = oneOf((await readBody(c)).status, ['open', 'rotated', 'dismissed'])
    if (!leak) throw new ApiError(404, 'There is no such record')
    if (!status) throw new ApiError(400, '"status" must be "open", "rotated" or "dismissed"')
    // A leaked secret that is kept here since stays marked as such while it is open.
    leak.status = status === 'open' && leak.securedSecretName ? 'secured' : status
    record.save()
    return c.json({ leak })
  })

  signedIn.post('/api/client/secrets', async (c) => {
    const { id } = c.var.account
    const { replace, ...fields } = await readBody(c)
    return c.json(
      replace === true
        ? vault.put(id, fields, fromSettings())
        : vault.create(id, fields, fromSettings()),
    )
  })

  signedIn.patch('/api/client/secrets/:id', async (c) =>
    c.json(vault.update(c.var.account.id, c.req.param('id'), await readBody(c), fromSettings())),
  )

  signedIn.delete('/api/client/secrets/:id', (c) => {
    vault.remove(c.var.account.id, c.req.param('id'))
    return c.json({ id: c.req.param('id') })
  })
}
