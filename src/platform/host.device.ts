import { App } from '@capacitor/app'
import { Browser } from '@capacitor/browser'
import {
  Capacitor,
  CapacitorHttp,
  type PluginListenerHandle,
  registerPlugin,
} from '@capacitor/core'
import { FileViewer } from '@capacitor/file-viewer'
import { Filesystem } from '@capacitor/filesystem'
import { type ActionPerformed, LocalNotifications } from '@capacitor/local-notifications'
import { Network as NetworkPlugin } from '@capacitor/network'
import { StatusBar as StatusBarPlugin, Style } from '@capacitor/status-bar'
import { deviceCredentials } from './credentials/credentials.device'
import { fromBase64, toBase64 } from './files/base64'
import { keepingNames } from './files/exact-names.device'
import { prepareFileReplacement } from './files/file-replacement.device'
import { createDeviceFileTransfer } from './files/file-transfer.device'
import { createDeviceFiles, fileUri } from './files/files.device'
import {
  type AppLifecycle,
  type HomeScreenShortcut,
  type Host,
  type MiniprogShortcutTarget,
  type NativeHttp,
  type Network,
  type NetworkState,
  type Notifications,
  type OutsideApps,
  type PinAnswer,
  requireWebUrl,
  type Shortcuts,
  type StatusBar,
  type Unsubscribe,
} from './host'
import { IS_ANDROID } from './platform-name'

export async function openDeviceHost(): Promise<Host> {
  const filesystem = IS_ANDROID ? Filesystem : keepingNames(Filesystem)
  const replacement = await prepareFileReplacement(filesystem)
  const uriOf = (path: string) => fileUri(filesystem, path)
  return {
    files: createDeviceFiles(filesystem, replacement, Capacitor.convertFileSrc),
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

/**
 * A phone gives the link that opened the app last again when the page is loaded anew. Session storage
 * ends with the process.
 */
const followedKey = (url: string) => `orbel_followed_link:${url}`

const deviceAppLifecycle: AppLifecycle = {
  async takeLaunchUrl() {
    const url = (await App.getLaunchUrl())?.url
    if (!url || sessionStorage.getItem(followedKey(url))) return null
    sessionStorage.setItem(followedKey(url), 'yes')
    return url
  },

  onUrlOpen: (listener) =>
    listen<{ url: string }>(
      (event) => App.addListener('appUrlOpen', event),
      ({ url }) => {
        sessionStorage.setItem(followedKey(url), 'yes')
        listener(url)
      },
    ),

  onActiveChange(listener) {
    if (IS_ANDROID) {
      return listen<{ isActive: boolean }>(
        (event) => App.addListener('appStateChange', event),
        ({ isActive }) => listener(isActive),
      )
    }
    // There, an app that runs on beneath a call or the notification centre counts as inactive, too.
    const stopPause = listen<void>(
      (event) => App.addListener('pause', event),
      () => listener(false),
    )
    const stopResume = listen<void>(
      (event) => App.addListener('resume', event),
      () => listener(true),
    )
    return () => {
      stopPause()
      stopResume()
    }
  },

  onBackButton: (listener) =>
    listen<{ canGoBack: boolean }>(
      (event) => App.addListener('backButton', event),
      ({ canGoBack }) => listener(canGoBack),
    ),

  keepBackSteps: () => undefined,

  exit: () => App.exitApp(),
}

const deviceNetwork: Network = {
  state: () => NetworkPlugin.getStatus(),
  onChange: (listener) =>
    listen<NetworkState>(
      (event) => NetworkPlugin.addListener('networkStatusChange', event),
      listener,
    ),
}

/** Without a name, an iPhone makes no sound; for one that it doesn't know, it makes its usual one. */
const USUAL_SOUND = 'default'

/** Android may show the others up to an hour late. */
async function mayBeExact(): Promise<boolean> {
  if (!IS_ANDROID) return false
  return (await LocalNotifications.checkExactNotificationSetting()).exact_alarm === 'granted'
}

const deviceNotifications: Notifications = {
  async isAllowed() {
    return (await LocalNotifications.checkPermissions()).display === 'granted'
  },

  async askPermission() {
    const { display } = await LocalNotifications.checkPermissions()
    if (display === 'granted' || display === 'denied') return display === 'granted'
    return (await LocalNotifications.requestPermissions()).display === 'granted'
  },

  async show(notification) {
    // For an exact one, Android would first send the user to its settings for alarms.
    const notifications = [{ ...notification, sound: USUAL_SOUND, isExactNotification: false }]
    await LocalNotifications.schedule({ notifications })
  },

  async plan(planned) {
    const { notifications: old } = await LocalNotifications.getPending()
    if (old.length > 0) await LocalNotifications.cancel({ notifications: old })
    const isExactNotification = await mayBeExact()
    const notifications = planned.map(({ time, ...notification }) => ({
      ...notification,
      schedule: { ...time, allowWhileIdle: true },
      sound: USUAL_SOUND,
      silent: true,
      isExactNotification,
    }))
    if (notifications.length > 0) await LocalNotifications.schedule({ notifications })
  },

  onTap: (listener) =>
    listen<ActionPerformed>(
      (event) => LocalNotifications.addListener('localNotificationActionPerformed', event),
      ({ notification }) => listener(notification.extra ?? {}),
    ),
}

function createDeviceOutsideApps(uriOf: (path: string) => Promise<string>): OutsideApps {
  return {
    async openInAppBrowser(url) {
      const page = requireWebUrl(url)
      await Browser.open({ url: page }).catch(() => window.open(page, '_blank', 'noopener'))
    },

    async openFile(path) {
      // The viewer wants a path, in which nothing is percent-encoded.
      const { pathname } = new URL(await uriOf(path))
      await FileViewer.openDocumentFromLocalPath({ path: decodeURIComponent(pathname) })
    },
  }
}

/** A plugin of the app's own phone project. */
interface MiniprogShortcutsPlugin {
  syncAppShortcuts(options: { items: HomeScreenShortcut[]; defaultTitle: string }): Promise<void>
  pinToHomeScreen(options: HomeScreenShortcut & { iconBase64: string }): Promise<PinAnswer>
  consumePendingShortcut(): Promise<{ target?: MiniprogShortcutTarget | null } | undefined>
  addListener(
    event: 'shortcutLaunch',
    listener: (target: MiniprogShortcutTarget) => void,
  ): Promise<PluginListenerHandle>
}

const plugin = registerPlugin<MiniprogShortcutsPlugin>('MiniprogShortcuts')

const deviceShortcuts: Shortcuts = {
  async takePendingTarget() {
    return (await plugin.consumePendingShortcut())?.target ?? null
  },
  onLaunch: (listener) =>
    listen<MiniprogShortcutTarget>(
      (event) => plugin.addListener('shortcutLaunch', event),
      listener,
    ),
  sync: (items, defaultTitle) => plugin.syncAppShortcuts({ items, defaultTitle }),
  pin: (shortcut, iconBase64) => plugin.pinToHomeScreen({ ...shortcut, iconBase64 }),
}

const deviceStatusBar: StatusBar = {
  setStyle: (theme) =>
    StatusBarPlugin.setStyle({ style: theme === 'light' ? Style.Light : Style.Dark }),

  async overlayWithBackground(color) {
    await StatusBarPlugin.setOverlaysWebView({ overlay: true })
    await StatusBarPlugin.setBackgroundColor({ color })
  },
}

/** Plugins register listeners later; whoever leaves before that hears nothing either. */
function listen<Event>(
  register: (listener: (event: Event) => void) => Promise<PluginListenerHandle>,
  listener: (event: Event) => void,
): Unsubscribe {
  let active = true
  const registered = register((event) => {
    if (active) listener(event)
  })
  registered.catch((error) => console.warn('[Host] No events from a plugin:', error))
  return () => {
    active = false
    registered.then((handle) => handle.remove()).catch(() => undefined)
  }
}

const deviceHttp: NativeHttp = {
  async request({ data, connectTimeoutMs, readTimeoutMs, responseType, ...request }) {
    const body =
      data instanceof Uint8Array ? { data: toBase64(data), dataType: 'file' as const } : { data }
    const answer = await CapacitorHttp.request({
      ...request,
      ...body,
      responseType,
      connectTimeout: connectTimeoutMs,
      readTimeout: readTimeoutMs,
      shouldEncodeUrlParams: false,
    })
    const { status, headers } = answer
    if (responseType !== 'arraybuffer' || typeof answer.data !== 'string') {
      return { status, headers, data: answer.data }
    }
    // Android gives the body of a failure as plain text, whatever was asked for.
    const isPlainText = IS_ANDROID && status >= 400
    const bytes = isPlainText ? new TextEncoder().encode(answer.data) : fromBase64(answer.data)
    return { status, headers, data: bytes }
  },
}
