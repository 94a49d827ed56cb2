import type { EgressOverview, EgressSettings } from '@/api/account/browser-egress-service'
import type { CloudAuth } from '@/api/http/client-headers'
import { runSecretsOperation, type SecretsOperation } from '@/api/secrets/cloud-secrets'
import { getPasteWarningState, postPasteDecision } from '@/api/secrets/paste-warnings'
import { errorText } from '@/foundation/async/error-text'
import type { AuthStateMembers } from '../account/auth-state'
import type { ClientFields } from '../client-fields'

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

export type SecretsAndEgressMembers = ReturnType<typeof secretsAndEgressMembers>

/** None of these rejects, also when nobody is signed in. */
export function secretsAndEgressMembers(
  client: Pick<AuthStateMembers, '_getCloudAuth'> &
    Pick<ClientFields, '_browserEgressStatusListeners'>,
) {
  async function askEgress(
    ask: (service: EgressService, auth: CloudAuth) => Promise<EgressOverview>,
  ): Promise<BrowserEgressResult> {
    const auth = client._getCloudAuth()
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
    cloudSecrets: <Op extends SecretsOperation['op']>(operation: SecretsOperation<Op>) =>
      runSecretsOperation(client._getCloudAuth(), operation),

    async fetchSecretPasteWarning() {
      const auth = client._getCloudAuth()
      return auth && getPasteWarningState(auth)
    },

    async recordSecretPasteDecision(decision: PasteDecision) {
      const auth = client._getCloudAuth()
      return auth && postPasteDecision(auth, decision)
    },

    getBrowserEgress: () => askEgress((service, auth) => service.fetchEgressOverview(auth)),
    setBrowserEgressRoute: (route: EgressOverview['route']) => changeEgress({ route }),
    setBrowserEgressFailPolicy: (failPolicy: EgressOverview['failPolicy']) =>
      changeEgress({ failPolicy }),
    onBrowserEgressStatus: client._browserEgressStatusListeners.add,
    _mobileEgressStatus: mobileEgressStatus,
  }
}

type EgressService = typeof import('@/api/account/browser-egress-service')
type PasteDecision = Parameters<typeof postPasteDecision>[1]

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
