import { browserAppLifecycle } from './app-lifecycle.browser'
import { openBrowserCredentials } from './credentials.browser'
import { openBrowserFiles } from './files.browser'
import type { Host } from './host'
import { browserNetwork } from './network.browser'
import { createBrowserOutsideApps } from './outside-apps.browser'
import { withoutPhone } from './without-phone'

export async function openBrowserHost(): Promise<Host> {
  const [files, credentials] = await Promise.all([openBrowserFiles(), openBrowserCredentials()])
  // Without this the browser may drop notes and chats that exist nowhere else.
  void navigator.storage?.persist?.().catch(() => undefined)
  return {
    files,
    credentials,
    app: browserAppLifecycle,
    network: browserNetwork,
    outside: createBrowserOutsideApps(files),
    ...withoutPhone,
  }
}
