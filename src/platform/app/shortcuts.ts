import type { Unsubscribe } from './app-lifecycle'

/** A mini program that the user wants at hand. */
export interface HomeScreenShortcut {
  pkg: string
  name: string
}

/** What a tapped shortcut asks for: one mini program, or the list of them. */
export type ShortcutTarget = { kind: 'open'; pkg: string } | { kind: 'tab' }

/** The app icon's menu and pinned icons on a phone's home screen; a browser has neither. */
export interface Shortcuts {
  /** The shortcut that started the app, given out once. */
  takePendingTarget(): Promise<ShortcutTarget | null>
  onLaunch(listener: (target: ShortcutTarget) => void): Unsubscribe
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
