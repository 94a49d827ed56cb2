import type { AuthState } from '@/client/account/auth-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { MobileModuleId } from '@/foundation/layout/side-rail-back'
import type { TextKey } from '@/foundation/strings'
import { IconButton } from '@/foundation/widgets/IconButton'
import {
  IconBook,
  IconChatBubble,
  IconChevronLeft,
  IconGear,
  IconGrid,
  IconSidebarRight,
} from '@/foundation/widgets/icons'
import type { MiniprogShortcut } from '@/miniprog/links/shortcut-list'
import type { Shell } from '../use-shell'
import { AccountButton } from './AccountButton'
import { useShortcutLongPress } from './use-shortcut-long-press'
import './bars.css'

/** The ways between the modules, where this phone has room for them. */
export function ShellNavigationBar({ shell }: { shell: Shell }) {
  const { account, navigation, shortcuts } = shell
  const { at, go, openMiniprogTarget, switchModule } = navigation
  const shared = {
    activeModule: at.module,
    onSelectModule: switchModule,
    miniprogShortcuts: shortcuts.shortcuts,
    onOpenMiniprogShortcut: (pkg: string) => openMiniprogTarget({ kind: 'open', pkg }),
  }
  if (!shell.hasSideRail) return <BottomNav {...shared} />

  const hasPanel = shell.leaveChat && at.chatSource === 'local'
  return (
    <SideRail
      {...shared}
      onBack={shell.railBack}
      panel={
        hasPanel
          ? {
              open: at.showChatPanel,
              onToggle: () => go({ showSessions: false, showChatPanel: !at.showChatPanel }),
            }
          : undefined
      }
      auth={account.auth}
    />
  )
}

interface SideRailProps extends NavigationProps {
  /** Absent where there is nothing to go back to. */
  onBack?: () => void
  panel?: { open: boolean; onToggle: () => void }
  auth: AuthState
}

/** Takes the place of the bottom bar where the phone's own controls stand at the right edge. */
function SideRail({
  activeModule,
  onSelectModule,
  onBack,
  panel,
  auth,
  miniprogShortcuts,
  onOpenMiniprogShortcut,
}: SideRailProps) {
  const { t } = useI18n()
  const longPress = useShortcutLongPress(miniprogShortcuts, 'side', onOpenMiniprogShortcut)

  return (
    <nav className="m-side-rail">
      {onBack && (
        <IconButton
          title={t('mobile.link_viewer.back')}
          label={t('mobile.link_viewer.back')}
          onClick={onBack}
        >
          <IconChevronLeft size={22} />
        </IconButton>
      )}
      {panel && (
        <IconButton
          title={t('mobile.chat_panel.title')}
          label={t('mobile.chat_panel.title')}
          aria-pressed={panel.open}
          onClick={panel.onToggle}
        >
          <IconSidebarRight size={22} />
        </IconButton>
      )}
      {(onBack || panel) && <hr className="m-side-rail-separator" />}

      {NAV_MODULES.filter(({ id }) => id !== 'settings').map(({ id, labelKey, Icon }) => (
        <IconButton
          key={id}
          title={t(labelKey)}
          label={t(labelKey)}
          aria-current={id === activeModule ? 'page' : undefined}
          onClick={() => onSelectModule(id)}
          {...(id === 'miniprog' && longPress.buttonProps)}
        >
          <Icon size={22} />
        </IconButton>
      ))}

      <AccountButton
        className="m-side-rail-avatar"
        title={auth.user?.username}
        auth={auth}
        avatarSize={32}
        aria-current={activeModule === 'settings' ? 'page' : undefined}
        onClick={() => onSelectModule('settings')}
      />
      {longPress.popover}
    </nav>
  )
}

interface NavigationProps {
  activeModule: MobileModuleId
  onSelectModule: (module: MobileModuleId) => void
  miniprogShortcuts: MiniprogShortcut[]
  onOpenMiniprogShortcut: (pkg: string) => void
}

function BottomNav({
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

interface NavModule {
  id: MobileModuleId
  labelKey: TextKey
  Icon: typeof IconBook
}

const NAV_MODULES: readonly NavModule[] = [
  { id: 'chat', labelKey: 'nav.chat', Icon: IconChatBubble },
  { id: 'vault', labelKey: 'nav.vault', Icon: IconBook },
  { id: 'miniprog', labelKey: 'nav.miniprog', Icon: IconGrid },
  { id: 'settings', labelKey: 'nav.settings', Icon: IconGear },
]
