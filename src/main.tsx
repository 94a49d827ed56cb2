import '@/platform/older-browsers'
import '@/foundation/styles/index.css'
import { keepLocalStoreCopy } from '@/foundation/state/local-store-copy'
import { loadCredentials } from '@/platform/credentials/credentials'
import { getHost, setHost } from '@/platform/host'
import { openHost } from '@/platform/open-host'
import { IS_NATIVE } from '@/platform/platform-name'
import { openTab } from '@/shell/entry/open-tab'
import { startSignIn } from '@/shell/entry/start-sign-in'
import { whileStorageOpens } from '@/shell/entry/storage-wait'

const loadApp = () => import('@/shell/entry/start-app')

/** Also one whose token got lost: the app asks its user to sign in again. */
const hasAccount = () => localStorage.getItem('orbel_auth_state') !== null

async function start(): Promise<void> {
  setHost(await whileStorageOpens(openHost()))
  const tab = await openTab()
  const [credentials] = await whileStorageOpens(
    Promise.all([loadCredentials(getHost().credentials), keepLocalStoreCopy()]),
  )
  getHost().files.resume?.()
  // A phone has all of the app at hand. In a browser, the sign-in page need not wait for the rest.
  const client =
    IS_NATIVE || hasAccount()
      ? (await loadApp()).startApp(credentials)
      : await startSignIn(credentials, loadApp)
  tab.beforeHandover(async () => {
    await client.finishWriting()
    await credentials.stored()
  })
}

// Most who come have an account: its screens load while the browser opens its storage.
if (IS_NATIVE || hasAccount()) {
  void Promise.all([loadApp(), import('@/shell/SignedInShell')]).catch(() => {})
}
void start()
