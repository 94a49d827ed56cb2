import { installChatOpenMetrics } from '@/chat/open-timing/chat-open-metrics'
import type { MobileClient } from '@/client/mobile-client'
import { openClient } from '@/client/open-client'
import { APP_VERSION } from '@/foundation/build-config'
import { setClient } from '@/foundation/client-access'
import '@/foundation/strings/screen-texts'
import type { Credentials } from '@/platform/credentials/credentials'
import { IS_ANDROID, platformName } from '@/platform/platform-name'
import { installWebContentProbe } from '../diagnostics/web-content-probe'
import { MobileShell } from '../MobileShell'
import { showPage, tellLanguage } from './show-page'

/** Builds the one client object, then the screens around it. Runs once per page. */
export function startApp(credentials: Credentials): MobileClient {
  const client = buildClient(credentials)
  showApp(client)
  return client
}

export function buildClient(credentials: Credentials): MobileClient {
  return openClient(credentials).client
}

export function showApp(client: MobileClient): void {
  setClient(client)
  tellLanguage(client)
  installChatOpenMetrics(platformName, APP_VERSION)
  if (platformName === 'ios') installWebContentProbe()
  if (IS_ANDROID) document.documentElement.classList.add('plt-android')
  showPage(client, <MobileShell />)
}
