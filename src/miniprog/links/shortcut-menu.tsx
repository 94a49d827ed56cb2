/*
 * Builds the menu entries that set or remove a program's shortcut and, if the host offers it,
 * request a home screen pin. Labels and the disabled state are worked out once from the shortcut
 * state at call time, so the caller has to build the entries anew after a change. Outcomes go back
 * as translated text through `tell`.
 */
import { IconHome, IconPin } from '@/foundation/widgets/icons'
import type { MenuItem } from '@/foundation/widgets/MenuButton'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'
import type { MiniprogShortcut, MiniprogShortcutsApi } from './shortcut-list'

/** The ways to a program that the user can set, for its menu; `tell` says what came of it. */
export function shortcutMenuItems(
  app: MiniprogShortcut,
  shortcuts: MiniprogShortcutsApi,
  tell: (text: string) => void,
  t: MiniprogTranslate,
): MenuItem[] {
  const { isShortcut, canAddMore, maxCount, onToggleShortcut, onPinToHomeScreen } = shortcuts
  const isSet = isShortcut(app.pkg)
  // The limit blocks adding but not removing: a program that is already set stays selectable when
  // `canAddMore` is false.
  const toggle: MenuItem = {
    label: t(isSet ? 'miniprog.shortcut.remove' : 'miniprog.shortcut.add'),
    icon: <IconPin size={18} />,
    disabled: !isSet && !canAddMore,
    onSelect() {
      // `limitReached` is tested first, as a result with `added` false would otherwise be told as
      // a removal.
      const { added, limitReached } = onToggleShortcut(app)
      if (limitReached) tell(t('miniprog.shortcut.limit', { max: maxCount }))
      else tell(t(added ? 'miniprog.shortcut.added' : 'miniprog.shortcut.removed'))
    },
  }
  if (!onPinToHomeScreen) return [toggle]
  const pin: MenuItem = {
    label: t('miniprog.shortcut.pin_home'),
    icon: <IconHome size={18} />,
    async onSelect() {
      const { supported } = await onPinToHomeScreen(app)
      tell(t(supported ? 'miniprog.shortcut.pin_requested' : 'miniprog.shortcut.pin_unsupported'))
    },
  }
  return [toggle, pin]
}
