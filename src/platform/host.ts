import type { CredentialStore } from './credentials/credentials'
import type { FileTransfer } from './files/file-transfer'
import type { DataFiles } from './files/files'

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

/** The phone's own HTTP; in a browser there is none, and requests go through fetch. */
export const phoneHttp = (): NativeHttp | null => current?.http ?? null

export type Unsubscribe = () => void

export interface AppLifecycle {
  /** The link that started the app; given out once per process, so that a reload does not replay it. */
  takeLaunchUrl(): Promise<string | null>
  onUrlOpen(listener: (url: string) => void): Unsubscribe
  onActiveChange(listener: (active: boolean) => void): Unsubscribe
  /** Back on Android and in a browser; `canGoBack` tells whether there is a page to return to. */
  onBackButton(listener: (canGoBack: boolean) => void): Unsubscribe
  /** Says how often Back would close something; a browser would leave the app otherwise. */
  keepBackSteps(count: number): void
  exit(): Promise<void>
}

export type ConnectionType = 'wifi' | 'cellular' | 'none' | 'unknown'

export interface NetworkState {
  connected: boolean
  connectionType: ConnectionType
}

export interface Network {
  state(): Promise<NetworkState>
  onChange(listener: (state: NetworkState) => void): Unsubscribe
}

interface LocalNotification {
  id: number
  title: string
  body: string
  extra: Record<string, string>
}

/** Once, or whenever the clock stands so; Sunday is weekday 1. */
export type NotificationTime =
  { at: Date } | { on: { hour: number; minute: number; weekday?: number; day?: number } }

export type PlannedNotification = LocalNotification & { time: NotificationTime }

/** Notifications that the device itself shows. A browser shows none and grants nothing. */
export interface Notifications {
  isAllowed(): Promise<boolean>
  askPermission(): Promise<boolean>
  show(notification: LocalNotification): Promise<void>
  /** Shows them at their times, on an iPhone only while the app is away. They replace those planned before. */
  plan(notifications: PlannedNotification[]): Promise<void>
  onTap(listener: (extra: Record<string, unknown>) => void): Unsubscribe
}

/** Hands pages and files over to something outside the app. */
export interface OutsideApps {
  /** Refuses everything but http and https. */
  openInAppBrowser(url: string): Promise<void>
  /** Opens a file of the data directory in the system's app for it; a browser downloads it. */
  openFile(path: string, mimeType: string): Promise<void>
}

/** Links come from messages and notes: one of another kind could run a script or start an app. */
export function requireWebUrl(url: string): string {
  const { protocol, href } = new URL(url)
  if (protocol !== 'https:' && protocol !== 'http:') throw new Error(`This is no web page: ${url}`)
  return href
}

/** A mini program that the user wants at hand. */
export interface HomeScreenShortcut {
  pkg: string
  name: string
}

/** What a tapped shortcut asks for: one mini program, or the list of them. */
export type MiniprogShortcutTarget = { kind: 'open'; pkg: string } | { kind: 'tab' }

/** The app icon's menu and pinned icons on a phone's home screen; a browser has neither. */
export interface Shortcuts {
  /** The shortcut that started the app, given out once. */
  takePendingTarget(): Promise<MiniprogShortcutTarget | null>
  onLaunch(listener: (target: MiniprogShortcutTarget) => void): Unsubscribe
  /** Replaces the app icon's menu; the title stands over it. */
  sync(shortcuts: HomeScreenShortcut[], title: string): Promise<void>
  /** Asks the home screen for an icon of its own; the icon is a PNG in base64. */
  pin(shortcut: HomeScreenShortcut, iconBase64: string): Promise<PinAnswer>
}

export interface PinAnswer {
  /** The home screen can pin icons. */
  supported: boolean
  /** The user has been asked. */
  requested: boolean
}

export interface StatusBar {
  setStyle(theme: 'light' | 'dark'): Promise<void>
  /** Android only: draws the page below the bar and gives the bar a colour. */
  overlayWithBackground(color: string): Promise<void>
}

interface NativeHttpRequest {
  url: string
  method: string
  headers: Record<string, string>
  /** Bytes are sent as they are, anything else as JSON or text, by its "Content-Type" header. */
  data?: unknown
  responseType?: 'json' | 'arraybuffer' | 'text'
  connectTimeoutMs?: number
  readTimeoutMs?: number
}

export interface NativeHttpAnswer {
  status: number
  headers: Record<string, string>
  /** A value when the server declared JSON, a `Uint8Array` for "arraybuffer", else text. */
  data: unknown
}

/** Requests sent by the phone's system instead of the web view: no cross-origin rules apply. */
export interface NativeHttp {
  request(request: NativeHttpRequest): Promise<NativeHttpAnswer>
}
