import type { EgressOverview, EgressSettings } from '@/api/account/browser-egress-service'
import type { CloudAuth } from '@/api/http/client-headers'
import { errorText } from '@/foundation/async/error-text'
import type { Unsubscribe } from '@/foundation/state/listeners'
import type { Account } from '../account/account'

/** What this device does as an exit for the cloud browser: nothing, on a phone. */
interface EgressStatus {
  deviceEnabled: false
  connected: false
  role: 'idle'
  sitesThisSession: 0
  bytesThisSession: 0
  blockedThisSession: 0
  activeDeviceName?: string
}

type BrowserEgressResult =
  { ok: true; overview: EgressOverview; status: EgressStatus } | { ok: false; error: string }

export type BrowserEgressMembers = ReturnType<typeof browserEgressMembers>

/** None of these rejects, also when nobody is signed in. */
export function browserEgressMembers(account: Pick<Account, 'cloudAuth'>) {
  async function askEgress(
    ask: (service: EgressService, auth: CloudAuth) => Promise<EgressOverview>,
  ): Promise<BrowserEgressResult> {
    const auth = account.cloudAuth()
    if (!auth) return { ok: false, error: 'Not signed in' }
    try {
      const overview = await ask(await import('@/api/account/browser-egress-service'), auth)
      return { ok: true, overview, status: mobileEgressStatus(overview) }
    } catch (error) {
      return { ok: false, error: errorText(error) }
    }
  }

  const changeEgress = (settings: EgressSettings) =>
    askEgress((service, auth) => service.updateEgressSettings(auth, settings))

  return {
    getBrowserEgress: () => askEgress((service, auth) => service.fetchEgressOverview(auth)),
    setBrowserEgressRoute: (route: EgressOverview['route']) => changeEgress({ route }),
    setBrowserEgressFailPolicy: (failPolicy: EgressOverview['failPolicy']) =>
      changeEgress({ failPolicy }),
    /** A phone never is an exit, so that there is nothing to tell. */
    onBrowserEgressStatus:
      (_listener: (status: EgressStatus) => void): Unsubscribe =>
      () =>
        undefined,
  }
}

type EgressService = typeof import('@/api/account/browser-egress-service')

function mobileEgressStatus({ devices }: EgressOverview): EgressStatus {
  return {
    deviceEnabled: false,
    connected: false,
    role: 'idle',
    sitesThisSession: 0,
    bytesThisSession: 0,
    blockedThisSession: 0,
    activeDeviceName: devices.find((device) => device.active)?.name,
  }
}
