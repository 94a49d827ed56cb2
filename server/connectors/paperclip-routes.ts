/*
 * Lets a signed-in user connect an orbel to Paperclip, tune and test the connection, and pick
 * models for lanes; one open route takes Paperclip's heartbeats. The signed-in handlers find the
 * outlet by account and orbel id, and mostly leave it to PaperclipBoards to change its channels
 * and save. A connection comes about by provision (request, poll, choose a company), by manual
 * entry in a single request, or by joining, where the poll itself activates it. Activation needs a
 * connection that apply() has stored before.
 */
import type { Context } from 'hono'
import type { PaperclipSettings } from '@/api/connectors/paperclip-connector'
import { asText } from '@/foundation/values/json-values'
import { bearerToken } from '../core/access/bearer-token'
import { ApiError } from '../core/api-error'
import { readBody, requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import type { ChannelStore, Outlet } from './channels'
import { announceOtherSide, otherSideUrl } from './other-side-address'
import { COMPANIES, type PaperclipBoards } from './paperclip'

const BASE = '/api/client/orbels/:id/paperclip'
const JOIN_MS = 60 * 60_000

/**
 * The path holds the connection's id, so this must run after apply() has stored one. Scheme and
 * host are those of the current request.
 */
const webhookUrl = (c: Context, { channels }: Outlet) =>
  new URL(`/api/paperclip/${channels.paperclip?.id}/heartbeat`, c.req.url).href

export function registerPaperclip(
  { signedIn, open }: ServerCore,
  store: ChannelStore,
  boards: PaperclipBoards,
): void {
  const answer = ({ channels }: Outlet) => ({ connector: boards.answerOf(channels) })
  // The lanes go with the connection. This works without a connection too, so a repeated DELETE
  // gets the same answer.
  const forget = ({ channels, save }: Outlet) => {
    channels.paperclip = null
    channels.lanes = []
    save()
  }

  signedIn.get(BASE, (c) => {
    const outlet = store.of(c.var.account, c.req.param('id'))
    // The events are added by hand because answerOf() leaves them out.
    return c.json({ ...answer(outlet), events: outlet.channels.paperclip?.events ?? [] })
  })

  signedIn.patch(BASE, async (c) => {
    const outlet = store.of(c.var.account, c.req.param('id'))
    // The cast checks nothing at run time: change() skips names that are not settings and throws
    // 400 for numbers out of range.
    boards.change(outlet, (await readBody(c)) as Partial<PaperclipSettings>)
    return c.json(answer(outlet))
  })

  signedIn.delete(BASE, (c) => {
    forget(store.of(c.var.account, c.req.param('id')))
    return c.json({})
  })

  signedIn.post(`${BASE}/provision`, async (c) => {
    const outlet = store.of(c.var.account, c.req.param('id'))
    boards.apply(outlet, requiredText(await readBody(c), 'baseUrl'), {
      provision: { approvalUrl: otherSideUrl(c, outlet) },
    })
    announceOtherSide(c, outlet)
    return c.json(answer(outlet))
  })

  signedIn.get(`${BASE}/provision`, (c) => {
    const outlet = store.of(c.var.account, c.req.param('id'))
    // With no connection stored, the poll reads as rejected instead of failing with 404.
    const { verdict } = outlet.channels.paperclip ?? { verdict: 'rejected' }
    if (verdict === 'approved') return c.json({ status: 'approved', companies: COMPANIES })
    // Approved, but with nothing to choose from. The PUT below asks for exactly 'approved', so it
    // refuses this verdict with 409.
    if (verdict === 'approved-without-company') {
      return c.json({ status: 'approved', companies: [] })
    }
    if (!verdict) return c.json({ status: 'pending' })
    // The verdict was copied out above, so it can still be told after the connection is cleared.
    forget(outlet)
    return c.json({ status: verdict })
  })

  signedIn.put(`${BASE}/provision`, async (c) => {
    const outlet = store.of(c.var.account, c.req.param('id'))
    const body = await readBody(c)
    const company = COMPANIES.find(({ id }) => id === body.companyId)
    // An unknown company is refused before get() runs; with a known one, get() throws 404 if
    // nothing is connected.
    if (!company || boards.get(outlet).verdict !== 'approved') {
      throw new ApiError(409, 'That company has not approved this Orbel')
    }
    const agentName = requiredText(body, 'agentName')
    boards.activate(outlet, webhookUrl(c, outlet), {
      companyId: company.id,
      companyName: company.name,
      agentName,
    })
    return c.json(answer(outlet))
  })

  // Only the end of the key is kept: no Paperclip is there to use it with.
  signedIn.post(`${BASE}/manual`, async (c) => {
    const outlet = store.of(c.var.account, c.req.param('id'))
    const body = await readBody(c)
    // Trimmed first, so that a pasted line break does not end up among the last four characters
    // kept as the hint.
    const apiKey = requiredText(body, 'apiKey').trim()
    // Must come before activate(), which needs a stored connection. It also stops the request with
    // 409 if one is active already.
    boards.apply(outlet, requiredText(body, 'baseUrl'), {})
    const [company = { id: '', name: '' }] = COMPANIES
    const inboundToken = boards.activate(outlet, webhookUrl(c, outlet), {
      companyId: company.id,
      companyName: company.name,
      agentName: outlet.orbel.name,
      apiKeyHint: apiKey.slice(-4),
    })
    announceOtherSide(c, outlet)
    return c.json({ ...answer(outlet), inboundToken })
  })

  signedIn.post(`${BASE}/join`, async (c) => {
    const outlet = store.of(c.var.account, c.req.param('id'))
    const [, company] = COMPANIES
    // These fields are spread last in apply(), so 'joining' replaces the usual 'pending'. Of the
    // invite address only the origin is kept.
    boards.apply(outlet, requiredText(await readBody(c), 'inviteUrl'), {
      status: 'joining',
      join: { expiresAt: new Date(Date.now() + JOIN_MS).toISOString() },
      companyId: company?.id,
      companyName: company?.name,
      agentName: outlet.orbel.name,
    })
    announceOtherSide(c, outlet)
    return c.json(answer(outlet))
  })

  signedIn.get(`${BASE}/join`, (c) => {
    const outlet = store.of(c.var.account, c.req.param('id'))
    const { verdict, status } = outlet.channels.paperclip ?? {}
    // The status check lets this happen once: afterwards the status is 'active', and later polls
    // do not reset the settings or the token.
    if (verdict === 'approved' && status === 'joining') {
      boards.activate(outlet, webhookUrl(c, outlet), {})
    }
    const isOver = verdict === 'rejected' || verdict === 'expired'
    if (isOver) forget(outlet)
    // The status was read before activate(), so the poll that activates still says 'pending' and
    // the next one 'approved'.
    return c.json({ status: isOver ? verdict : joinStatus(status), ...answer(outlet) })
  })

  for (const wait of ['provision', 'join']) {
    signedIn.delete(`${BASE}/${wait}`, (c) => {
      forget(store.of(c.var.account, c.req.param('id')))
      return c.json({})
    })
  }

  signedIn.post(`${BASE}/test`, (c) => {
    const outlet = store.of(c.var.account, c.req.param('id'))
    boards.test(outlet)
    return c.json(answer(outlet))
  })

  signedIn.post(`${BASE}/token`, (c) => {
    const outlet = store.of(c.var.account, c.req.param('id'))
    const inboundToken = boards.renewToken(outlet)
    return c.json({ ...answer(outlet), inboundToken })
  })

  signedIn.get('/api/client/orbels/:id/lanes', (c) => {
    return c.json({ lanes: store.of(c.var.account, c.req.param('id')).channels.lanes })
  })

  signedIn.patch('/api/client/orbels/:id/lanes/:laneId', async (c) => {
    const { channels, save } = store.of(c.var.account, c.req.param('id'))
    const lane = channels.lanes.find(({ id }) => id === c.req.param('laneId'))
    if (!lane) throw new ApiError(404, 'There is no such lane', 'LANE_NOT_FOUND')
    // An empty text clears the choice to null.
    lane.modelId = asText((await readBody(c)).modelId) || null
    save()
    return c.json({ lane })
  })

  // No account is signed in here: the id in the path finds the outlet, and the bearer token must
  // match one of its hashes.
  open.post('/api/paperclip/:connectorId/heartbeat', async (c) => {
    const id = c.req.param('connectorId')
    const outlet = store.find(({ paperclip }) => paperclip?.id === id)
    if (!outlet) throw new ApiError(404, 'There is no such connection', 'CONNECTOR_NOT_FOUND')
    const body = await readBody(c)
    const wake = { issue: requiredText(body, 'issue'), requesterId: asText(body.requesterId) }
    // A missing header becomes an empty token, which gets 401 like an unknown one. A wake that the
    // user's rules refuse is no error: it answers with woken false.
    return c.json({ woken: boards.heartbeat(outlet, bearerToken(c) ?? '', wake) })
  })
}

const joinStatus = (status: string | undefined) =>
  status === 'joining' ? 'pending' : status === 'active' ? 'approved' : 'none'
