import type { MobileClient } from '@/client/mobile-client'
import { heapUse, iframeCensus, newBootId } from './page-facts'
import { runWebContentCensus } from './web-content-probe'

/** Lives as long as the web view's process, and so outlives a reload of the page. */
const BOOT_KEY = 'orbel_webview_boot'
const TICK_MS = 15_000

/** Of this load of the page. */
const bootId = newBootId()

const log = (event: string, details: object) => console.warn(`[WebViewLife] ${event}`, details)

/** Logs how the page lives: its start, its comings and goings, its memory. Returns the way to stop. */
export function watchWebViewLife(
  client: Pick<MobileClient, 'getSessionStorageDiagnostics'>,
): () => void {
  const startedAt = Date.now()
  const age = () => ({ bootId, aliveMs: Date.now() - startedAt })
  const navType = navigationType()
  log('boot', { bootId, navType, persisted: navType, href: location.href })
  rememberBoot()

  const stop = new AbortController()
  window.addEventListener(
    'pageshow',
    ({ persisted }) => log('pageshow', { ...age(), persisted }),
    stop,
  )
  window.addEventListener(
    'pagehide',
    () => {
      runWebContentCensus('pagehide')
      log('pagehide', age())
    },
    stop,
  )
  document.addEventListener(
    'visibilitychange',
    () => {
      if (document.hidden) return
      const { iframes: _, ...load } = pageLoad()
      const { sessionCount, lastPersistBytes } = client.getSessionStorageDiagnostics()
      log('visible', { ...age(), ...load, sessionCount, persistBytes: lastPersistBytes })
      runWebContentCensus('visible')
    },
    stop,
  )
  const ticks = setInterval(() => log('tick', { ...age(), ...pageLoad() }), TICK_MS)
  return () => {
    stop.abort()
    clearInterval(ticks)
  }
}

function navigationType(): string | number | undefined {
  const [entry] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return entry?.type ?? performance.navigation?.type
}

/** Whoever finds the id of another load was loaded anew within the same process. */
function rememberBoot(): void {
  try {
    const prev = sessionStorage.getItem(BOOT_KEY)
    if (prev && prev !== bootId) {
      log('previous boot still in sessionStorage — process survived soft nav', { prev, bootId })
    }
    sessionStorage.setItem(BOOT_KEY, bootId)
  } catch {
    // The log does without.
  }
}

function pageLoad() {
  const { count, byKind, iframes } = iframeCensus()
  return {
    ...heapUse(),
    iframeCount: count,
    iframeByKind: byKind,
    estimatedWebContentProcesses: 1 + count,
    iframes,
  }
}
