import type { Host } from './host'
import { openBrowserHost } from './host.browser'

export function openHost(): Promise<Host> {
  return openBrowserHost()
}
