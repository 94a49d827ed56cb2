import { asBoolean } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import type { OrbelStore } from './orbel-store'
import type { Timers } from './timers'

/** The reminders of all orbels. New ones are set in chat. */
export function registerTimers({ signedIn }: ServerCore, orbels: OrbelStore, timers: Timers): void {
  signedIn.get('/api/client/timers', (c) => c.json({ timers: timers.list(c.var.account) }))

  signedIn.patch('/api/client/orbels/:id/timers/:timerId', async (c) => {
    const { account } = c.var
    const enabled = asBoolean((await readBody(c)).enabled)
    if (enabled === undefined) throw new ApiError(400, '"enabled" must be true or false')
    const orbel = orbels.get(account, c.req.param('id'))
    return c.json({ timer: timers.setEnabled(account, orbel, c.req.param('timerId'), enabled) })
  })

  signedIn.delete('/api/client/orbels/:id/timers/:timerId', (c) => {
    const { account } = c.var
    const orbel = orbels.get(account, c.req.param('id'))
    return c.json({ cancelled: timers.remove(account, orbel, c.req.param('timerId')) })
  })
}
