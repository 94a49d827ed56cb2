import { type PluginListenerHandle, registerPlugin } from '@capacitor/core'
import { listen } from './plugin-events.device'
import type { HomeScreenShortcut, PinAnswer, Shortcuts, ShortcutTarget } from './shortcuts'

/** A plugin of the app's own phone project. */
interface MiniprogShortcutsPlugin {
  syncAppShortcuts(options: { items: HomeScreenShortcut[]; defaultTitle: string }): Promise<void>
  pinToHomeScreen(options: HomeScreenShortcut & { iconBase64: string }): Promise<PinAnswer>
  consumePendingShortcut(): Promise<{ target?: ShortcutTarget | null } | undefined>
  addListener(
    event: 'shortcutLaunch',
    listener: (target: ShortcutTarget) => void,
  ): Promise<PluginListenerHandle>
}

const plugin = registerPlugin<MiniprogShortcutsPlugin>('MiniprogShortcuts')

export const deviceShortcuts: Shortcuts = {
  async takePendingTarget() {
    return (await plugin.consumePendingShortcut())?.target ?? null
  },
  onLaunch: (listener) =>
    listen<ShortcutTarget>((event) => plugin.addListener('shortcutLaunch', event), listener),
  sync: (items, defaultTitle) => plugin.syncAppShortcuts({ items, defaultTitle }),
  pin: (shortcut, iconBase64) => plugin.pinToHomeScreen({ ...shortcut, iconBase64 }),
}
