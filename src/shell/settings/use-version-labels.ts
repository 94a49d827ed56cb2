import { SERVER_ENVIRONMENTS } from '@/api/account/server-environments'
import { formatVersionLabel } from '@/api/account/server-version'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'

/** The versions of app and server. */
export function useVersionLabel(): string {
  const client = useClient()
  const app = useLoad('app', () => client.getAppVersion())
  const server = useLoad('server', () => client.getServerVersion())
  return formatVersionLabel(app.data, server.data) ?? '…'
}

/** Null in the environment that everybody uses. */
export function useEnvironmentLabel(): { label: string; serverUrl: string } | null {
  const client = useClient()
  const { data: config } = useLoad('environment', () => client.getEnvConfig())
  if (!config || config.currentEnvironment === 'prod') return null
  const environment = SERVER_ENVIRONMENTS[config.currentEnvironment]
  return environment ?? { label: config.currentEnvironment, serverUrl: '' }
}
