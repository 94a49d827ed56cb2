/*
 * Hands shortcuts to the platform's host, either the whole list for the icon's menu or one program
 * for the home screen. When the host fails, a warning is logged and the caller gets a normal
 * return, so neither function needs a catch around it.
 */
import { getHost, type PinAnswer } from '@/platform/host'
import { IS_ANDROID } from '@/platform/platform-name'
import { renderShortcutIcon } from './shortcut-icon'
import type { MiniprogShortcut } from './shortcut-list'

/** Puts the shortcuts into the menu of the app's icon. */
export async function syncNativeShortcuts(
  shortcuts: MiniprogShortcut[],
  title: string,
): Promise<void> {
  try {
    await getHost().shortcuts.sync(shortcuts, title)
  } catch (error) {
    console.warn('[MiniprogShortcuts] syncAppShortcuts failed', error)
  }
}

export async function pinMiniprogToHomeScreen({ pkg, name }: MiniprogShortcut): Promise<PinAnswer> {
  const unsupported = { supported: false, requested: false }
  if (!IS_ANDROID) return unsupported
  try {
    const shortcut = { pkg, name: name || pkg }
    // Awaited here so that a rejection lands in the catch below and becomes the `unsupported`
    // answer.
    return await getHost().shortcuts.pin(shortcut, renderShortcutIcon(name, pkg))
  } catch (error) {
    console.warn('[MiniprogShortcuts] pinToHomeScreen failed', error)
    return unsupported
  }
}
