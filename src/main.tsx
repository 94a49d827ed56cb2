import { getHost } from '@/platform/host'
import '@/foundation/styles/index.css'
import { installNativeJsonTransport } from '@/api/http/native-transport'
import { keepLocalStoreCopy } from '@/foundation/state/local-store-copy'
import { loadCredentials } from '@/platform/credentials/credentials'
import { setHost } from '@/platform/host'
import { openHost } from '@/platform/open-host'
import { IS_NATIVE } from '@/platform/platform-name'
import { openTab } from '@/shell/entry/open-tab'
import { startApp } from '@/shell/entry/start-app'

async function start(): Promise<void> {
  setHost(await openHost())
  const tab = await openTab()
  const [credentials] = await Promise.all([
    loadCredentials(getHost().credentials),
    keepLocalStoreCopy(),
  ])
  if (IS_NATIVE) installNativeJsonTransport()
  const client = startApp(credentials)
  tab.beforeHandover(async () => {
    await client.finishWriting()
    await credentials.stored()
  })
}

void start()
