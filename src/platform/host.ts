import type { AppLifecycle } from './app/app-lifecycle'
import type { Network } from './app/network'
import type { Notifications } from './app/notifications'
import type { OutsideApps } from './app/outside-apps'
import type { Shortcuts } from './app/shortcuts'
import type { StatusBar } from './app/status-bar'
import type { CredentialStore } from './credentials/credentials'
import type { FileTransfer } from './files/file-transfer'
import type { DataFiles } from './files/files'
import type { NativeHttp } from './native-http'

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
