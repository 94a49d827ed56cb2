import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { replacePicture } from '../media/pictures'
import { type OrbelStore, orbelAnswer } from './orbel-store'

/** The soul and the picture of an orbel. */
export function registerOrbelDetails({ signedIn, media }: ServerCore, orbels: OrbelStore): void {
  signedIn.get('/api/client/orbels/:id/soul', (c) => {
    return c.json({ soul: orbels.get(c.var.account, c.req.param('id')).soul })
  })

  signedIn.put('/api/client/orbels/:id/soul', async (c) => {
    const orbel = orbels.getOwn(c.var.account, c.req.param('id'))
    orbel.soul = requiredText(await readBody(c), 'soul').trim()
    orbels.touch(c.var.account, orbel)
    return c.json({ soul: orbel.soul, orbel: orbelAnswer(orbel) })
  })

  signedIn.post('/api/client/orbels/:id/avatar', async (c) => {
    const { account } = c.var
    const orbel = orbels.getOwn(account, c.req.param('id'))
    orbel.avatar = await replacePicture(c, media, account.id, orbel.avatar)
    orbels.touch(account, orbel)
    return c.json(orbel.avatar)
  })

  signedIn.delete('/api/client/orbels/:id/avatar', (c) => {
    const { account } = c.var
    const orbel = orbels.get(account, c.req.param('id'))
    if (orbel.avatar?.ref) media.remove(account.id, orbel.avatar.ref)
    orbel.avatar = null
    orbels.touch(account, orbel)
    return c.json(orbelAnswer(orbel))
  })
}
