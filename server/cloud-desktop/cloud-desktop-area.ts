/*
 * Registers the routes by which a client lists the screens of its cloud computer, opens a view on
 * one, keeps that view alive and ends it. Screens are made per account on first use and kept in
 * memory, while DesktopViews tracks who is looking. One repeating tick serves both: it lets the
 * first screens work and ends views that were not renewed.
 */
import type { Account } from '../account/accounts'
import { ApiError } from '../core/api-error'
import type { ServerCore } from '../core/server-core'
import { OrbelStore } from '../orbels/orbel-store'
import { DesktopViews } from './desktop-views'
import { registerEgress } from './egress'
import { handoffTool } from './handoff'
import { SimulatedScreen } from './simulated-screen'

const SCREEN_IDS = ['1', '2']
const WORK_MS = 1000

/** The screens of the computer in the cloud, and whose way out it takes. */
export function registerCloudDesktop(core: ServerCore): void {
  const { signedIn, sockets, state } = core
  const views = new DesktopViews(sockets)
  const orbels = new OrbelStore(core)
  const screens = new Map<string, Map<string, SimulatedScreen>>()

  // Makes both screens together on an account's first view, then hands out the same ones, so that
  // all views of a screen share its state. An account that never opened a view has no entry here,
  // and the tick passes it by.
  function screensOf({ id }: Account): Map<string, SimulatedScreen> {
    const known =
      screens.get(id) ?? new Map(SCREEN_IDS.map((name) => [name, new SimulatedScreen()]))
    screens.set(id, known)
    return known
  }

  state.repeat(WORK_MS, () => {
    // An orbel is at work on the first screen of each account; without viewers it needs no pictures.
    if (views.count > 0) for (const own of screens.values()) own.get('1')?.work()
    // Goes by the same tick, so a forgotten view can last about a second past its limit.
    views.endForgotten()
  })

  signedIn.get('/api/client/desktop/screens', (c) => {
    // Only an orbel of kind 'user' is named as holder, and only on screen 1; without one the field
    // is left out.
    const holder = orbels.all(c.var.account).find(({ kind }) => kind === 'user')
    return c.json({
      liveViewConfigured: true,
      running: true,
      runtimeAvailable: true,
      screens: SCREEN_IDS.map((screenId) => ({
        screenId,
        ...(screenId === '1' && holder && { holder: { orbelId: holder.id, name: holder.name } }),
      })),
    })
  })

  signedIn.post('/api/client/desktop/screens/:screenId/view', (c) => {
    const { account } = c.var
    const screen = screensOf(account).get(c.req.param('screenId'))
    if (!screen) throw new ApiError(404, 'There is no such screen')
    return c.json(views.open(c, account.id, screen))
  })

  signedIn.post('/api/client/desktop/views/:viewId/heartbeat', (c) =>
    c.json(views.renew(c, c.var.account.id, c.req.param('viewId'))),
  )

  signedIn.delete('/api/client/desktop/views/:viewId', (c) => {
    views.close(c.var.account.id, c.req.param('viewId'))
    return c.body(null, 204)
  })

  if (core.settings.faults) {
    signedIn.get('/api/faults/desktop-views', (c) => c.json({ count: views.count }))
  }
  core.tools.push(handoffTool(core))
  registerEgress(core)
}
