/*
 * Lets an account choose whether the browser of its cloud computer goes online by its own way or
 * through one of the user's computers, and reports what the choice amounts to. The choice is a
 * record in the state, one per account. Reading and writing both answer with an overview worked
 * out afresh from that record and the account's hosts.
 */
import type { EgressOverview, EgressSettings } from '@/api/account/browser-egress-service'
import { oneOf } from '@/foundation/values/json-values'
import type { Account } from '../account/accounts'
import { type Computers, computersOf } from '../computer/computers'
import { readBody } from '../core/request-body'
import type { ServerCore } from '../core/server-core'

/**
 * since tells when a route was last sent, even if it was the same one again; it is null until
 * then.
 */
type Choice = Required<EgressSettings> & { since: string | null }

/** Only this computer has forwarding switched on. */
const FORWARDING = 'studio'

/** How the browser of the cloud computer goes online: by its own way, or through one of the user's. */
export function registerEgress(core: ServerCore): void {
  const { signedIn, state } = core
  const computers = computersOf(core)
  const choiceOf = ({ id }: Account) =>
    state.record<Choice>(`${id}/egress`, () => ({
      route: 'default',
      failPolicy: 'default',
      since: null,
    }))

  signedIn.get('/api/client/egress', (c) =>
    c.json(overview(computers, c.var.account, choiceOf(c.var.account).value)),
  )

  signedIn.put('/api/client/egress', async (c) => {
    const { account } = c.var
    const body = await readBody(c)
    const { value, save } = choiceOf(account)
    // A missing or unknown route leaves both route and since as they were, and failPolicy keeps
    // its old value in the same way.
    const route = oneOf(body.route, ['device', 'default'])
    if (route) Object.assign(value, { route, since: new Date().toISOString() })
    value.failPolicy = oneOf(body.failPolicy, ['default', 'wait']) ?? value.failPolicy
    save()
    return c.json(overview(computers, account, value))
  })
}

/**
 * With route 'device' and the forwarding computer offline, failPolicy 'wait' keeps effective at
 * 'device', while 'default' turns it to 'default'.
 */
function overview(
  computers: Computers,
  account: Account,
  { route, failPolicy, since }: Choice,
): EgressOverview {
  const hosts = computers.of(account)
  const isChosen = route === 'device'
  // Stays undefined on the default route, so no device is shown as active then, though one is
  // still shown as enabled.
  const active = hosts.find(({ record }) => isChosen && record.deviceId === FORWARDING)
  const deviceConnected = active?.isOnline === true
  return {
    available: true,
    reason: null,
    platformDefault: 'worker',
    route,
    failPolicy,
    devices: hosts.map((host) => ({
      deviceId: host.record.deviceId,
      name: host.record.deviceName,
      current: false,
      enabled: host.record.deviceId === FORWARDING,
      active: host === active,
    })),
    status: {
      effective: isChosen && (deviceConnected || failPolicy === 'wait') ? 'device' : 'default',
      activeDeviceId: active?.record.deviceId ?? null,
      since,
      desktopRunning: true,
      deviceConnected,
    },
  }
}
