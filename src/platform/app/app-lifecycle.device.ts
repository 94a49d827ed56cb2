import { App } from '@capacitor/app'
import type { AppLifecycle } from './app-lifecycle'
import { listen } from './plugin-events.device'

const TAKEN_LAUNCH_URL_KEY = 'orbel_taken_launch_url'

export const deviceAppLifecycle: AppLifecycle = {
  async takeLaunchUrl() {
    const url = (await App.getLaunchUrl())?.url
    // The phone gives the link again after a reload; session storage ends with the process.
    if (!url || sessionStorage.getItem(TAKEN_LAUNCH_URL_KEY) === url) return null
    sessionStorage.setItem(TAKEN_LAUNCH_URL_KEY, url)
    return url
  },

  onUrlOpen: (listener) =>
    listen<{ url: string }>(
      (event) => App.addListener('appUrlOpen', event),
      ({ url }) => listener(url),
    ),

  onActiveChange: (listener) =>
    listen<{ isActive: boolean }>(
      (event) => App.addListener('appStateChange', event),
      ({ isActive }) => listener(isActive),
    ),

  onBackButton: (listener) =>
    listen<{ canGoBack: boolean }>(
      (event) => App.addListener('backButton', event),
      ({ canGoBack }) => listener(canGoBack),
    ),

  keepBackSteps: () => undefined,

  exit: () => App.exitApp(),
}
