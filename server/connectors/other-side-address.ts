import type { Context } from 'hono'
import type { Outlet } from './channels'

/** Where a person plays the messengers and boards that an orbel is connected to. */
export const otherSideUrl = (c: Context, { channels }: Pick<Outlet, 'channels'>) =>
  new URL(`/api/other-side/${channels.key}`, c.req.url).href

/** No phone can scan a code that leads to this computer: the console names the page too. */
export const announceOtherSide = (c: Context, outlet: Outlet) =>
  console.log(`  The other side of ${outlet.orbel.name}'s connections: ${otherSideUrl(c, outlet)}`)
