import { getHost } from '@/platform/host'
import { IS_NATIVE } from '@/platform/platform-name'
import { type Reachability, ReachabilityMonitor } from './reachability'

const BANNER_DELAY_MS = 1_500
const RECHECK_MS = 8_000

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
export const networkStatus = new ReachabilityMonitor({
  probe,
  follow,
  bannerDelayMs: BANNER_DELAY_MS,
  recheckMs: RECHECK_MS,
})
