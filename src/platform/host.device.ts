import { Capacitor } from '@capacitor/core'
import { Filesystem } from '@capacitor/filesystem'
import { deviceAppLifecycle } from './app/app-lifecycle.device'
import { deviceNetwork } from './app/network.device'
import { deviceNotifications } from './app/notifications.device'
import { createDeviceOutsideApps } from './app/outside-apps.device'
import { deviceShortcuts } from './app/shortcuts.device'
import { deviceStatusBar } from './app/status-bar.device'
import { deviceCredentials } from './credentials/credentials.device'
import { prepareFileReplacement } from './files/file-replacement.device'
import { createDeviceFileTransfer } from './files/file-transfer.device'
import { createDeviceFiles, fileUri } from './files/files.device'
import type { Host } from './host'
import { deviceHttp } from './native-http.device'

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
