import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { MobileModuleId } from '@/foundation/layout/side-rail-back'
import type { MiniprogShortcut } from '@/miniprog/links/shortcut-list'
import { NAV_MODULES } from './nav-modules'
import { useShortcutLongPress } from './use-shortcut-long-press'
import './bars.css'

export interface NavigationProps {
  activeModule: MobileModuleId
  onSelectModule: (module: MobileModuleId) => void
  miniprogShortcuts: MiniprogShortcut[]
  onOpenMiniprogShortcut: (pkg: string) => void
}

export function BottomNav({
  activeModule,
  onSelectModule,
  miniprogShortcuts,
  onOpenMiniprogShortcut,
}: NavigationProps) {
  const { t } = useI18n()
  const longPress = useShortcutLongPress(miniprogShortcuts, 'bottom', onOpenMiniprogShortcut)

  return (
    <nav className="m-bottom-nav">
      {NAV_MODULES.map(({ id, labelKey, Icon }) => (
        <button
          key={id}
          type="button"
          className="m-bottom-nav-button"
          aria-current={id === activeModule ? 'page' : undefined}
          onClick={() => onSelectModule(id)}
          {...(id === 'miniprog' && longPress.buttonProps)}
        >
          <Icon size={22} />
          {t(labelKey)}
        </button>
      ))}
      {longPress.popover}
    </nav>
  )
}
