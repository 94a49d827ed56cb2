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
