import type { Unsubscribe } from './app-lifecycle'

export interface HomeScreenShortcut {
  id: string
  label: string
  /** What the app is told when the shortcut starts it. */
  target: string
  iconUrl?: string
}

/** The app icon's menu and pinned icons on a phone's home screen; a browser has neither. */
export interface Shortcuts {
  takePendingTarget(): Promise<string | null>
  onLaunch(listener: (target: string) => void): Unsubscribe
  sync(shortcuts: HomeScreenShortcut[]): Promise<void>
  pin(shortcut: HomeScreenShortcut): Promise<boolean>
}
