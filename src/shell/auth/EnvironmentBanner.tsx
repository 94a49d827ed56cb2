import { Banner } from '@/foundation/widgets/Banner'
import { useEnvironment } from '../account/use-environment'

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
