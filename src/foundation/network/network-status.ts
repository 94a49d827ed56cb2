import { getHost } from '@/platform/host'
import { IS_NATIVE } from '@/platform/platform-name'
import { NetworkReachabilityMonitor, type Reachability } from './reachability'

const OFFLINE_BANNER_DELAY_MS = 1_500
const REACHABILITY_RECHECK_MS = 8_000

const ofBrowser = (): Reachability => (navigator.onLine ? 'online' : 'offline')

/** The browser's flag errs only on the side of being online, so the phone's own word follows it. */
async function probe(): Promise<Reachability> {
  if (!navigator.onLine || !IS_NATIVE) return ofBrowser()
  try {
    return (await getHost().network.state()).connected ? 'online' : 'offline'
  } catch {
    return ofBrowser()
  }
}

function follow(onChange: (reachability: Reachability) => void): () => void {
  const tell = () => onChange(ofBrowser())
  window.addEventListener('online', tell)
  window.addEventListener('offline', tell)
  const unfollowHost = IS_NATIVE
    ? getHost().network.onChange(({ connected }) => onChange(connected ? 'online' : 'offline'))
    : undefined
  return () => {
    window.removeEventListener('online', tell)
    window.removeEventListener('offline', tell)
    unfollowHost?.()
  }
}

/** One for the whole app. */
export const networkStatus = new NetworkReachabilityMonitor({
  probe,
  follow,
  bannerDelayMs: OFFLINE_BANNER_DELAY_MS,
  recheckMs: REACHABILITY_RECHECK_MS,
})
