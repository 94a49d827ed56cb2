import { useCallback, useEffect, useMemo, useState } from 'react'
import type { UserRecord } from '@/client/account/auth-records'
import { useClient } from '@/client/ClientProvider'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { pinMiniprogToHomeScreen, syncNativeShortcuts } from '@/miniprog/links/native-shortcuts'
import {
  MAX_MINIPROG_SHORTCUTS,
  type MiniprogShortcutsApi,
  onMiniprogShortcutsChanged,
  readMiniprogShortcuts,
  toggleMiniprogShortcut,
} from '@/miniprog/links/shortcut-list'
import { IS_ANDROID } from '@/platform/platform-name'

/** The user's mini programs at hand: in the navigation, the list and the phone's launcher. */
export function useMiniprogShortcuts(user: UserRecord | null) {
  const { t } = useI18n()
  // Accounts without cloud chats have no mini programs either.
  const hasMiniprogs = useClient().canUseCloudChat()
  const userKey = hasMiniprogs ? String(user?.id || user?.username || 'signed-in') : null
  const [shortcuts, setShortcuts] = useState(() => readMiniprogShortcuts(userKey))
  const listTitle = t('nav.miniprog')

  useEffect(() => {
    const read = () => setShortcuts(readMiniprogShortcuts(userKey))
    read()
    return onMiniprogShortcutsChanged(read)
  }, [userKey])

  useEffect(() => void syncNativeShortcuts(shortcuts, listTitle), [shortcuts, listTitle])

  const onToggleShortcut = useCallback<MiniprogShortcutsApi['onToggleShortcut']>(
    (app) => toggleMiniprogShortcut(userKey, app),
    [userKey],
  )
  const api = useMemo<MiniprogShortcutsApi>(
    () => ({
      isShortcut: (pkg) => shortcuts.some((shortcut) => shortcut.pkg === pkg),
      canAddMore: shortcuts.length < MAX_MINIPROG_SHORTCUTS,
      maxCount: MAX_MINIPROG_SHORTCUTS,
      onToggleShortcut,
      onPinToHomeScreen: IS_ANDROID ? pinMiniprogToHomeScreen : undefined,
    }),
    [shortcuts, onToggleShortcut],
  )
  return { shortcuts, api }
}
