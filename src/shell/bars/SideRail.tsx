import type { AvatarState } from '@/api/media/avatar-state'
import type { UserRecord } from '@/client/account/auth-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import { IconChevronLeft, IconSidebarRight } from '@/foundation/widgets/icons'
import { UserAvatar } from '@/talk/user-avatar/UserAvatar'
import { GrantBadge } from '../grants/GrantBadge'
import type { NavigationProps } from './BottomNav'
import { NAV_MODULES } from './nav-modules'
import { useShortcutLongPress } from './use-shortcut-long-press'
import './bars.css'

interface SideRailProps extends NavigationProps {
  /** Absent where there is nothing to go back to. */
  onBack?: () => void
  panel?: { open: boolean; onToggle: () => void }
  user: UserRecord | null
  avatar: AvatarState | null
  grantCount: number
}

/** Takes the place of the bottom bar where the phone's own controls stand at the right edge. */
export function SideRail({
  activeModule,
  onSelectModule,
  onBack,
  panel,
  user,
  avatar,
  grantCount,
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

      <IconButton
        className="m-side-rail-avatar"
        title={user?.username}
        label={t('settings.title')}
        aria-current={activeModule === 'settings' ? 'page' : undefined}
        onClick={() => onSelectModule('settings')}
      >
        <UserAvatar username={user?.username ?? ''} avatar={avatar} size={32} />
        <GrantBadge count={grantCount} />
      </IconButton>
      {longPress.popover}
    </nav>
  )
}
