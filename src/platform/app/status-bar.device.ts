import { StatusBar as StatusBarPlugin, Style } from '@capacitor/status-bar'
import type { StatusBar } from './status-bar'

export const deviceStatusBar: StatusBar = {
  setStyle: (theme) =>
    StatusBarPlugin.setStyle({ style: theme === 'light' ? Style.Light : Style.Dark }),

  async overlayWithBackground(color) {
    await StatusBarPlugin.setOverlaysWebView({ overlay: true })
    await StatusBarPlugin.setBackgroundColor({ color })
  },
}
