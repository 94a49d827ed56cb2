import type { Host } from './host'
import { IS_NATIVE } from './platform-name'

/** Loads only what belongs to the device or browser that the app runs in. */
export async function openHost(): Promise<Host> {
  if (IS_NATIVE) return (await import('./host.device')).openDeviceHost()
  return (await import('./host.browser')).openBrowserHost()
}
