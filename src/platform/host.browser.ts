import { browserAppLifecycle } from './app/app-lifecycle.browser'
import { browserNetwork } from './app/network.browser'
import { createBrowserOutsideApps } from './app/outside-apps.browser'
import { openBrowserCredentials } from './credentials/credentials.browser'
import { openBrowserFiles } from './files/files.browser'
import type { Host } from './host'
import { withoutPhone } from './without-phone'

export async function openBrowserHost(): Promise<Host> {
  const [files, credentials] = await Promise.all([openBrowserFiles(), openBrowserCredentials()])
  return {
    files,
    credentials,
    app: browserAppLifecycle,
    network: browserNetwork,
    outside: createBrowserOutsideApps(files),
    ...withoutPhone,
  }
}
