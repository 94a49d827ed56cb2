import { SERVER_ENVIRONMENTS } from '@/api/account/server-environments'
import { useLoad } from '@/foundation/async/use-load'
import { Banner } from '@/foundation/widgets/Banner'
import { useSignInClient } from './sign-in-client'

/** The server that the app talks to; null for the one that everybody uses. */
export function useEnvironment(): { label: string; serverUrl: string } | null {
  const client = useSignInClient()
  const { data: config } = useLoad('environment', client.getEnvConfig)
  const name = config?.currentEnvironment
  if (!name || name === 'prod') return null
  return SERVER_ENVIRONMENTS[name] ?? { label: name, serverUrl: '' }
}

/** Names the server unless it is the one for everybody. */
export function EnvironmentBanner() {
  const environment = useEnvironment()
  if (!environment) return null
  return (
    <Banner tone="warning">
      <strong>{environment.label}</strong>
      <br />
      {environment.serverUrl}
    </Banner>
  )
}
