import type { AppLifecycle } from './app-lifecycle'
import { keepBackSteps, onBrowserBack } from './browser-back'

/** A browser follows links by itself, and closes its tabs itself. */
export const browserAppLifecycle: AppLifecycle = {
  takeLaunchUrl: async () => null,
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
