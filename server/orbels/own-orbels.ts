import { nonEmptyTrimmed } from '@/foundation/values/json-values'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { CATALOG } from './catalog'
import { type OrbelStore, orbelAnswer } from './orbel-store'

const B = '/api/client/orbels'

/** Listing, making, changing and deleting orbels. */
export function registerOwnOrbels({ signedIn, chats }: ServerCore, orbels: OrbelStore): void {
  signedIn.get(`${B}/catalog`, (c) => c.json(CATALOG))

  signedIn.get(B, (c) => {
    const page = Math.max(1, Number(c.req.query('page')) || 1)
    const pageSize = Math.min(Math.max(1, Number(c.req.query('pageSize')) || 30), 100)
    const status = c.req.query('status') === 'archived' ? 'archived' : 'active'
    const listed = orbels.all(c.var.account).filter((orbel) => orbel.status === status)
    return c.json({
      orbels: listed.slice((page - 1) * pageSize, page * pageSize).map(orbelAnswer),
      page,
      pageSize,
      totalCount: listed.length,
      totalPages: Math.max(1, Math.ceil(listed.length / pageSize)),
    })
  })

  signedIn.post(B, async (c) => {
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

  signedIn.get(`${B}/:id`, (c) => {
    return c.json(orbelAnswer(orbels.get(c.var.account, c.req.param('id'))))
  })

  signedIn.patch(`${B}/:id`, async (c) => {
    const orbel = orbels.get(c.var.account, c.req.param('id'))
    orbels.change(c.var.account, orbel, await readBody(c))
    return c.json(orbelAnswer(orbel))
  })

  signedIn.post(`${B}/:id/archive`, (c) => {
    const orbel = orbels.getOwn(c.var.account, c.req.param('id'))
    orbels.archive(c.var.account, orbel)
    return c.json({ id: orbel.id, homeSessionId: orbel.homeSessionId })
  })

  signedIn.delete(`${B}/:id`, (c) => {
    const orbel = orbels.getOwn(c.var.account, c.req.param('id'))
    const { id, homeSessionId } = orbel
    return c.json({ id, homeSessionId, ...orbels.remove(c.var.account, orbel) })
  })
}
