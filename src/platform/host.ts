import type { AppLifecycle } from './app-lifecycle'
import type { CredentialStore } from './credentials'
import type { FileTransfer } from './file-transfer'
import type { DataFiles } from './files'
import type { NativeHttp } from './native-http'
import type { Network } from './network'
import type { Notifications } from './notifications'
import type { OutsideApps } from './outside-apps'
import type { Shortcuts } from './shortcuts'
import type { StatusBar } from './status-bar'

/** Everything that the app asks of the device or browser it runs in. */
export interface Host {
  files: DataFiles
  credentials: CredentialStore
  app: AppLifecycle
  network: Network
  statusBar: StatusBar
  notifications: Notifications
  outside: OutsideApps
  shortcuts: Shortcuts
  /** Null in a browser, where requests and transfers go through fetch. */
  http: NativeHttp | null
  transfer: FileTransfer | null
}

let current: Host | null = null

/** Called once at start-up; tests hand in their own. */
export function setHost(host: Host): void {
  current = host
}

export function getHost(): Host {
  if (!current) throw new Error('The host is not ready: setHost comes first at start-up.')
  return current
}
