/*
 * Carries a Paperclip connection through its life inside outlet.channels. apply() stores a waiting
 * connection, activate() gives it settings and a token, and heartbeat() then checks that token and
 * passes on to wake(), which applies the user's rules and brings the issue to a chat. The methods
 * change the stored object in place and save through the outlet, so callers must not hold on to a
 * connection that apply() may replace.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto'
import type { PaperclipConnector, PaperclipSettings } from '@/api/connectors/paperclip-connector'
import { ApiError } from '../core/api-error'
import type { ChannelStore, Outlet } from './channels'
import { boundariesOf, LIMITS, type StoredPaperclip, USUAL_SETTINGS } from './paperclip-rules'

const HOUR_MS = 60 * 60_000
const DAY_MS = 24 * HOUR_MS
const MAX_EVENTS = 30

/**
 * The order matters: manual entry takes the first company, joining the second.
 */
export const COMPANIES = [
  { id: 'co_harbour', name: 'Harbour Bakery' },
  { id: 'co_print', name: 'Little Print Shop' },
]

export interface Wake {
  issue: string
  requesterId?: string
}

/**
 * Tokens are stored as hashes only. The same token gives the same hash, so indexOf() can find it.
 */
const hashOf = (token: string) => createHash('sha256').update(token).digest('hex')
const now = () => new Date().toISOString()

/** Connects orbels to Paperclip workspaces, whose board a person plays. */
export class PaperclipBoards {
  constructor(private readonly channels: ChannelStore) {}

  answerOf({ paperclip }: Outlet['channels']): PaperclipConnector | null {
    if (!paperclip) return null
    // Takes the server's own fields out; whatever is left in shown goes to the app.
    const { events: _, verdict: __, tokenHashes: ___, wakes, isDown: ____, ...shown } = paperclip
    // A waiting connection has no settings yet, so usage and boundaries would mean nothing.
    if (shown.status !== 'active') return shown
    return {
      ...shown,
      usage: { wakesToday: wakes.filter(isToday).length, actionsToday: 0 },
      boundaries: boundariesOf({ ...USUAL_SETTINGS, ...shown }),
    }
  }

  /** A connection that waits for somebody in Paperclip. */
  apply(outlet: Outlet, address: string, fields: Partial<StoredPaperclip>): void {
    const { channels } = outlet
    // A waiting connection may be replaced. The new one gets a new id, so the old webhook path
    // leads nowhere.
    if (channels.paperclip?.status === 'active') {
      throw new ApiError(409, 'This Orbel is connected already', 'CONNECTOR_EXISTS')
    }
    // Checked before anything is assigned: a bad address leaves the earlier request as it was.
    const origin = checkedOrigin(address)
    channels.paperclip = {
      id: randomUUID(),
      status: 'pending',
      baseUrl: origin,
      origin,
      originAllowed: true,
      events: [],
      tokenHashes: [],
      wakes: [],
      ...fields,
    }
    outlet.save()
  }

  activate(outlet: Outlet, webhookUrl: string, fields: Partial<StoredPaperclip>): string {
    const paperclip = this.get(outlet)
    // Order decides here. The settings start afresh, the fields may replace the random key hint,
    // and status, provision and join come last so that no field can override them.
    Object.assign(paperclip, {
      ...USUAL_SETTINGS,
      webhookUrl,
      agentId: `agent_${randomBytes(4).toString('hex')}`,
      apiKeyHint: randomBytes(2).toString('hex'),
      ...fields,
      status: 'active',
      provision: undefined,
      join: undefined,
    })
    this.log(paperclip, 'connected', `Connected to ${paperclip.companyName}`)
    // Any earlier token ends at once. renewToken() also saves, so nothing is saved here.
    return this.renewToken(outlet, false)
  }

  /** The earlier token works on for a day, or until the new one is used. */
  renewToken(outlet: Outlet, keepEarlier = true): string {
    const paperclip = this.get(outlet)
    const token = `pct_${randomBytes(24).toString('base64url')}`
    // Only the latest token is carried over. After A, B and C in turn the list is C, B, and A is
    // refused even within its day.
    const [earlier] = paperclip.tokenHashes
    paperclip.tokenHashes = [hashOf(token), ...(keepEarlier && earlier ? [earlier] : [])]
    paperclip.inboundTokenHint = token.slice(-4)
    paperclip.tokenRotation = keepEarlier
      ? { previousExpiresAt: new Date(Date.now() + DAY_MS).toISOString() }
      : undefined
    outlet.save()
    return token
  }

  change(outlet: Outlet, patch: Partial<PaperclipSettings>): void {
    const paperclip = this.get(outlet)
    for (const [name, value] of Object.entries(patch)) {
      const limit = LIMITS[name as keyof PaperclipSettings]
      // Written as a negation so that a value that is no number counts as out: all comparisons
      // with NaN are false. For dailyWakeLimit, 200 passes and 201 does not.
      const isOut = limit && !(Number(value) >= limit[0] && Number(value) <= limit[1])
      if (isOut) throw new ApiError(400, `"${name}" must be from ${limit[0]} to ${limit[1]}`)
      // Keeps a patch from reaching other fields, such as status or tokenHashes.
      if (name in USUAL_SETTINGS) Object.assign(paperclip, { [name]: value })
    }
    outlet.save()
  }

  test(outlet: Outlet): void {
    const paperclip = this.get(outlet)
    paperclip.lastError = paperclip.isDown ? 'Paperclip did not answer' : undefined
    paperclip.lastErrorAt = paperclip.isDown ? now() : undefined
    // Saved before the throw, so the error stays visible on the connection. A later test that
    // succeeds clears it.
    outlet.save()
    if (paperclip.isDown) throw new ApiError(424, 'Paperclip did not answer', 'PAPERCLIP_DOWN')
  }

  /** A heartbeat of Paperclip, which must carry a token that holds. */
  heartbeat(outlet: Outlet, token: string, wake: Wake): boolean {
    const paperclip = this.get(outlet)
    const index = paperclip.tokenHashes.indexOf(hashOf(token))
    // Index 0 is the current token, which has no end; index 1 is the earlier one, valid until its
    // day is over.
    const hasLapsed =
      index > 0 && Date.parse(paperclip.tokenRotation?.previousExpiresAt ?? '') < Date.now()
    if (index < 0 || hasLapsed) {
      throw new ApiError(401, 'This token opens nothing', 'PAPERCLIP_TOKEN_INVALID')
    }
    // Using the new token retires the earlier one. wake() saves this, whether or not it lets the
    // orbel wake.
    if (index === 0) {
      paperclip.tokenHashes = paperclip.tokenHashes.slice(0, 1)
      paperclip.tokenRotation = undefined
    }
    return this.wake(outlet, wake)
  }

  /** Has the orbel look at an issue, if the user's rules let it. */
  wake(outlet: Outlet, { issue, requesterId }: Wake): boolean {
    const paperclip = this.get(outlet)
    // Decided before this wake is recorded: with a limit of 40, the fortieth wake of the day
    // passes and the next is refused.
    const reason = refusalOf(paperclip, issue, requesterId)
    paperclip.lastWakeAt = now()
    this.log(paperclip, reason ? 'wake_rejected' : 'wake', reason ?? `Woken by “${issue}”`)
    // A refused wake is logged but uses up none of the limits.
    if (!reason) {
      paperclip.wakes.push({ issue, at: Date.now() })
      this.work(outlet, paperclip, issue)
    }
    outlet.save()
    return !reason
  }

  get({ channels }: Pick<Outlet, 'channels'>): StoredPaperclip {
    if (channels.paperclip) return channels.paperclip
    throw new ApiError(404, 'Paperclip is not connected', 'CONNECTOR_NOT_FOUND')
  }

  private work(outlet: Outlet, { id: connectorId }: StoredPaperclip, issue: string): void {
    const { lanes } = outlet.channels
    // One lane per issue and connection, found again by the exact title.
    const known = lanes.find((lane) => lane.connectorId === connectorId && lane.title === issue)
    const chat = this.channels.chatOf(outlet, 'paperclip', known?.id, issue)
    const about = { kind: 'paperclip', connectorId, title: issue, conversationKey: issue }
    // A new lane takes the id of its chat, which is how the next wake hands that chat's id to
    // chatOf().
    const lane = known ?? { id: chat.id, ...about }
    if (!known) lanes.push(lane)
    lane.lastActivityAt = now()
    this.channels.hear(outlet, chat, issue, () => {})
  }

  private log(paperclip: StoredPaperclip, kind: string, summary: string): void {
    const event = { id: randomUUID(), createdAt: now(), kind, summary }
    paperclip.events = [event, ...paperclip.events].slice(0, MAX_EVENTS)
  }
}

/**
 * Compares calendar days in the server's time zone, so the count begins again at local midnight.
 */
const isToday = ({ at }: { at: number }) =>
  new Date(at).toDateString() === new Date().toDateString()

function refusalOf(
  { wakes, ...connector }: StoredPaperclip,
  issue: string,
  requesterId: string | undefined,
): string | undefined {
  const rules = { ...USUAL_SETTINGS, ...connector }
  // Per issue the last 24 hours count, not the calendar day: a wake at 23:00 leaves the daily
  // total at midnight but counts for its issue until 23:00 the next day.
  const ofIssue = wakes.filter((wake) => wake.issue === issue && wake.at > Date.now() - DAY_MS)
  const requesters = rules.allowedRequesterIds
  if (!rules.enabled || !rules.inboundEnabled) return 'Wake-ups are switched off'
  // Once the list has entries, a wake that names no requester is refused as well.
  if (requesters.length > 0 && !requesters.includes(requesterId ?? '')) {
    return `${requesterId ?? 'Somebody'} is not on the list`
  }
  if (wakes.filter(isToday).length >= rules.dailyWakeLimit) return 'The daily limit is reached'
  if (ofIssue.length >= rules.perIssueDailyWakeLimit) return `The limit for “${issue}” is reached`
  return undefined
}

/** Where a Paperclip instance stands. Beyond this computer it must be reached safely. */
function checkedOrigin(address: string): string {
  const url = URL.canParse(address) ? new URL(address) : undefined
  // Plain http is accepted for these two names alone.
  const isNear = url && ['localhost', '127.0.0.1'].includes(url.hostname)
  if (!url || !(url.protocol === 'https:' || (url.protocol === 'http:' && isNear))) {
    throw new ApiError(400, 'The address must begin with https://', 'PAPERCLIP_ADDRESS_INVALID')
  }
  // Path and query are dropped, so an invite link is reduced to the server it points to.
  return url.origin
}
