import { SERVER_ENVIRONMENTS } from '@/api/account/server-environments'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { Banner } from '@/foundation/widgets/Banner'

/** Names the server unless it is the one for everybody. */
export function EnvironmentBanner() {
  const client = useClient()
  const { data: config } = useLoad('environment', client.getEnvConfig)
  const name = config?.currentEnvironment
  if (!name || name === 'prod') return null

  const { label, serverUrl } = SERVER_ENVIRONMENTS[name] ?? {
    label: name,
    serverUrl: config.environments[name]?.serverUrl,
  }
  return (
    <Banner tone="warning">
      <strong>{label}</strong>
      <br />
      {serverUrl}
    </Banner>
  )
}
