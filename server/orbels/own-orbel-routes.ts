import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import { listingPage } from '../core/pages/listing-page'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { CATALOG } from './catalog'
import { type OrbelStore, orbelAnswer } from './orbel-store'

/** Listing, making, changing and deleting orbels. */
export function registerOwnOrbels({ signedIn, chats }: ServerCore, orbels: OrbelStore): void {
  signedIn.get('/api/client/orbels/catalog', (c) => c.json(CATALOG))

  signedIn.get('/api/client/orbels', (c) => {
    const status = c.req.query('status') === 'archived' ? 'archived' : 'active'
    const listed = orbels.all(c.var.account).filter((orbel) => orbel.status === status)
    const { shown, ...place } = listingPage(c, listed, { usualSize: 30, maxSize: 100 })
    return c.json({ orbels: shown.map(orbelAnswer), ...place, totalCount: listed.length })
  })

  signedIn.post('/api/client/orbels', async (c) => {
    const { account } = c.var
    const body = await readBody(c)
    const { avatarId, soulTemplateId, styleTraits, skillIds, dreamingEnabled, timersEnabled } = body
    const orbel = orbels.create(account, requiredText(body, 'soul'), {
      name: requiredText(body, 'name'),
      avatarId,
      soulTemplateId,
      styleTraits,
      skillIds,
      dreamingEnabled,
      timersEnabled,
    })
    const home = chats.get(account.id, orbel.homeSessionId)
    const greeting = nonEmptyTrimmed(body.previewGreeting)
    if (greeting) {
      chats.add(home, { role: 'assistant', content: greeting, turnOutcome: 'complete' })
      home.lastReadOrdinal = home.nextOrdinal - 1
      chats.save(home)
    }
    return c.json({ orbel: orbelAnswer(orbel), homeSessionId: home.id })
  })

  signedIn.get('/api/client/orbels/:id', (c) => {
    return c.json(orbelAnswer(orbels.get(c.var.account, c.req.param('id'))))
  })

  signedIn.patch('/api/client/orbels/:id', async (c) => {
    const orbel = orbels.get(c.var.account, c.req.param('id'))
    orbels.change(c.var.account, orbel, await readBody(c))
    return c.json(orbelAnswer(orbel))
  })

  signedIn.post('/api/client/orbels/:id/archive', (c) => {
    const orbel = orbels.getOwn(c.var.account, c.req.param('id'))
    orbels.archive(c.var.account, orbel)
    return c.json({ id: orbel.id, homeSessionId: orbel.homeSessionId })
  })

  signedIn.delete('/api/client/orbels/:id', (c) => {
    const orbel = orbels.getOwn(c.var.account, c.req.param('id'))
    const { id, homeSessionId } = orbel
    return c.json({ id, homeSessionId, ...orbels.remove(c.var.account, orbel) })
  })
}
