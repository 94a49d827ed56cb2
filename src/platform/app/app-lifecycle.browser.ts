import type { AppLifecycle } from './app-lifecycle'

/** A browser follows links by itself, has its own Back button and closes its tabs itself. */
export const browserAppLifecycle: AppLifecycle = {
  takeLaunchUrl: async () => null,
  onUrlOpen: () => () => undefined,

  onActiveChange(listener) {
    const tell = () => listener(!document.hidden)
    document.addEventListener('visibilitychange', tell)
    return () => document.removeEventListener('visibilitychange', tell)
  },

  onBackButton: () => () => undefined,
  exit: async () => undefined,
}
