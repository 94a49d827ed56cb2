import { asBoolean } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { type OrbelStore, orbelAnswer } from '../orbels/orbel-store'
import type { Minds } from './mind'

/** What an orbel remembers, to read; and its naps and dreams, which put that in order. */
export function registerMinds({ signedIn }: ServerCore, orbels: OrbelStore, minds: Minds): void {
  signedIn.get('/api/client/orbels/:id/details', (c) => {
    const { account } = c.var
    const orbel = orbels.get(account, c.req.param('id'))
    const memory = minds.answerOf(account, orbel)
    return c.json({ orbel: orbelAnswer(orbel), soul: orbel.soul, memory })
  })

  signedIn.get('/api/client/orbels/:id/memory', (c) => {
    const { account } = c.var
    return c.json(minds.answerOf(account, orbels.get(account, c.req.param('id'))))
  })

  signedIn.get('/api/client/orbels/:id/memory/file', (c) => {
    const { account } = c.var
    const path = c.req.query('path')
    if (!path) throw new ApiError(400, '"path" is missing')
    return c.json(minds.read(account, orbels.get(account, c.req.param('id')), path))
  })

  for (const kind of ['nap', 'dreaming'] as const) {
    signedIn.post(`/api/client/orbels/:id/${kind}`, async (c) => {
      const { account } = c.var
      const force = asBoolean((await readBody(c)).force) ?? false
      return c.json(minds.start(account, orbels.get(account, c.req.param('id')), kind, force))
    })
    signedIn.delete(`/api/client/orbels/:id/${kind}`, (c) => {
      const { account } = c.var
      const orbel = orbels.get(account, c.req.param('id'))
      return c.json({ cancelled: minds.cancel(account, orbel, kind) })
    })
  }
}
