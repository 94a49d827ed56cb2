import type { AppLifecycle } from './app-lifecycle'
import { keepBackSteps, onBrowserBack } from './browser-back'

/** A browser follows links by itself, and closes its tabs itself. */
export const browserAppLifecycle: AppLifecycle = {
  /** The address of the page, unless it is the app's own. A reload does not follow it again. */
  async takeLaunchUrl() {
    const { href, pathname } = location
    if (pathname === '/') return null
    history.replaceState(history.state, '', '/')
    return href
  },
  onUrlOpen: () => () => undefined,

  onActiveChange(listener) {
    const tell = () => listener(!document.hidden)
    document.addEventListener('visibilitychange', tell)
    return () => document.removeEventListener('visibilitychange', tell)
  },

  onBackButton: (listener) => onBrowserBack(() => listener(true)),
  keepBackSteps,
  exit: async () => undefined,
}
