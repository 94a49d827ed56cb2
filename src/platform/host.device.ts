import { Capacitor } from '@capacitor/core'
import { Filesystem } from '@capacitor/filesystem'
import { deviceAppLifecycle } from './app-lifecycle.device'
import { deviceCredentials } from './credentials.device'
import { prepareFileReplacement } from './file-replacement.device'
import { createDeviceFileTransfer } from './file-transfer.device'
import { createDeviceFiles, fileUri } from './files.device'
import type { Host } from './host'
import { deviceHttp } from './native-http.device'
import { deviceNetwork } from './network.device'
import { deviceNotifications } from './notifications.device'
import { createDeviceOutsideApps } from './outside-apps.device'
import { deviceShortcuts } from './shortcuts.device'
import { deviceStatusBar } from './status-bar.device'

export async function openDeviceHost(): Promise<Host> {
  const replacement = await prepareFileReplacement(Filesystem)
  const uriOf = (path: string) => fileUri(Filesystem, path)
  return {
    files: createDeviceFiles(Filesystem, replacement, Capacitor.convertFileSrc),
    credentials: deviceCredentials,
    app: deviceAppLifecycle,
    network: deviceNetwork,
    statusBar: deviceStatusBar,
    notifications: deviceNotifications,
    outside: createDeviceOutsideApps(uriOf),
    shortcuts: deviceShortcuts,
    http: deviceHttp,
    transfer: createDeviceFileTransfer(uriOf, replacement),
  }
}
