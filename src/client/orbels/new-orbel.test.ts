import { expect, test, vi } from 'vitest'
import type { NewCloudOrbel } from '@/api/orbels/cloud-orbels'
import { SIGNED_OUT } from '../account/auth-records'
import { openTestOwners } from '../test-owners'
import { NewOrbel, type OrbelDraft } from './new-orbel'
import type { OrbelLifecycleMembers } from './orbel-lifecycle'

const theo = { name: 'Theo' } as OrbelDraft & NewCloudOrbel

test('a new orbel leaves with its account, and nobody hears of it afterwards', async () => {
  const { account } = await openTestOwners()
  let fail: (reason: Error) => void = () => {}
  const create = () => new Promise<never>((_, reject) => (fail = reject))
  const newOrbel = new NewOrbel(account, create as OrbelLifecycleMembers['createCloudOrbel'])
  const heard = vi.fn()
  newOrbel.onOutcome(heard)
  newOrbel.store.set({ draft: theo })
  const summoning = newOrbel.summon(theo)
  account.change({ user: { ...account.state.user!, credit: 4 } })
  expect(newOrbel.store.get()).toMatchObject({ draft: theo, isSummoned: true })

  account.replace(SIGNED_OUT)
  expect(newOrbel.store.get()).toMatchObject({ draft: null, isSummoned: false })
  fail(new Error('Another account has signed in.'))
  await summoning
  expect(newOrbel.store.get().error).toBeNull()
  expect(heard).not.toHaveBeenCalled()
})
