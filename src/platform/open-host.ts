import type { Host } from './host'
import { openBrowserHost } from './host.browser'
import { IS_NATIVE } from './platform-name'

/** On a first visit each script that is asked for later is one more wait; a phone has them all. */
export async function openHost(): Promise<Host> {
  return IS_NATIVE ? (await import('./host.device')).openDeviceHost() : openBrowserHost()
}
