import { type ButlerObservation, normalizeButlerSettings } from '@/api/orbels/butler-settings'
import { oneOf } from '@/foundation/values/json-values'
import type { Account } from '../account/accounts'
import { ApiError } from '../core/api-error'
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { type OrbelStore, orbelAnswer, type StoredOrbel } from './orbel-store'

const answerOf = (butler: StoredOrbel, created = false) => {
  const { homeSessionId } = butler
  return { orbel: orbelAnswer(butler), homeSessionId, created }
}

/** The default orbel of an account, and how much it may observe. */
export function registerButler({ signedIn, state }: ServerCore, orbels: OrbelStore): void {
  const settingsOf = ({ id }: Account) =>
    state.record<Partial<ButlerObservation>>(`${id}/butler-settings`, () => ({
      observeLevel: 'light',
      inspectDevices: true,
      observeTasks: true,
      observeGroups: true,
    }))

  const butlerOf = (account: Account) => {
    const butler = orbels.butlerOf(account)
    if (butler) return butler
    throw new ApiError(404, 'The account has no butler yet', 'BUTLER_NOT_FOUND')
  }

  signedIn.get('/api/client/orbels/butler', (c) => c.json(answerOf(butlerOf(c.var.account))))

  signedIn.post('/api/client/orbels/butler', (c) => {
    const { account } = c.var
    const butler = orbels.butlerOf(account)
    return c.json(butler ? answerOf(butler) : answerOf(orbels.createButler(account), true))
  })

  signedIn.get('/api/client/orbels/butler/settings', (c) => {
    butlerOf(c.var.account)
    return c.json(normalizeButlerSettings({ settings: settingsOf(c.var.account).value }))
  })

  signedIn.patch('/api/client/orbels/butler/settings', async (c) => {
    butlerOf(c.var.account)
    const patch = await readBody(c)
    const { observeLevel } = patch
    if (observeLevel !== undefined && !oneOf(observeLevel, ['off', 'light', 'deep'])) {
      throw new ApiError(400, '"observeLevel" must be "off", "light" or "deep"')
    }
    const record = settingsOf(c.var.account)
    const { settings } = normalizeButlerSettings({ settings: { ...record.value, ...patch } })
    Object.assign(record.value, settings)
    record.save()
    return c.json(normalizeButlerSettings({ settings }))
  })
}
