import type { ReactNode } from 'react'
import type { AuthState } from '@/client/account/auth-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { IconButton } from '@/foundation/widgets/IconButton'
import {
  IconChevronLeft,
  IconCloud,
  IconSidebarLeft,
  IconSidebarRight,
} from '@/foundation/widgets/icons'
import { UserAvatar } from '@/talk/user-avatar/UserAvatar'
import { GrantBadge } from '../grants/GrantBadge'
import './bars.css'

interface TopBarProps {
  title: string
  /** A chat covers the list of chats. */
  isInChat: boolean
  isCloudSession: boolean
  /** Opens the details of the orbel whose chat is open. */
  onTitleClick?: () => void
  /** Takes the place of the avatar. */
  back?: { label: string; onBack: () => void }
  /** Absent beside a side rail, which shows it there. */
  account?: { auth: AuthState; grantCount: number; onOpen: () => void }
  sessionList?: { open: boolean; onToggle: () => void }
  chatPanel?: { open: boolean; onToggle: () => void }
  sourceTabs?: ReactNode
}

export function TopBar({
  title,
  isInChat,
  isCloudSession,
  onTitleClick,
  back,
  account,
  sessionList,
  chatPanel,
  sourceTabs,
}: TopBarProps) {
  const { t } = useI18n()
  const states = [sourceTabs && 'has-source-tabs', isInChat && 'is-in-chat']
  const text = (
    <>
      {isCloudSession && <IconCloud size={15} aria-label={t('chat.cloud_session')} />}
      <span className="m-top-bar-text">{title}</span>
    </>
  )

  return (
    <header className={['m-top-bar', ...states].filter(Boolean).join(' ')}>
      {back && (
        <IconButton label={back.label} onClick={back.onBack}>
          <IconChevronLeft size={22} />
        </IconButton>
      )}
      {!back && account && (
        <IconButton
          className="m-top-bar-account"
          label={t('settings.title')}
          onClick={account.onOpen}
        >
          <UserAvatar
            username={account.auth.user?.username ?? ''}
            avatar={account.auth.avatar}
            size={30}
          />
          <GrantBadge count={account.grantCount} />
        </IconButton>
      )}
      {sessionList && (
        <IconButton
          label={t(sessionList.open ? 'sidebar.collapse' : 'sidebar.expand')}
          aria-pressed={sessionList.open}
          onClick={sessionList.onToggle}
        >
          <IconSidebarLeft size={22} />
        </IconButton>
      )}

      <h1 className="m-top-bar-title">
        {onTitleClick ? (
          <button type="button" title={t('orbels.details')} onClick={onTitleClick}>
            {text}
          </button>
        ) : (
          text
        )}
      </h1>

      {sourceTabs}
      {chatPanel && (
        <IconButton
          label={t('mobile.chat_panel.title')}
          aria-pressed={chatPanel.open}
          onClick={chatPanel.onToggle}
        >
          <IconSidebarRight size={22} />
        </IconButton>
      )}
    </header>
  )
}
