import type { ReactNode } from 'react'
import { orbelIdOfChat } from '@/chat/state/chat-orbel'
import { openChatId } from '@/chat/state/chat-screen-state'
import type { AuthState } from '@/client/account/auth-records'
import { useClient } from '@/client/ClientProvider'
import type { SessionSummary } from '@/client/chats/session-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { ownTitle } from '@/foundation/records/own-title'
import { useStore } from '@/foundation/state/store'
import { IconButton } from '@/foundation/widgets/IconButton'
import {
  IconChevronDown,
  IconChevronLeft,
  IconCloud,
  IconSidebarLeft,
  IconSidebarRight,
} from '@/foundation/widgets/icons'
import { IS_ANDROID } from '@/platform/platform-name'
import type { Navigation } from '../navigation/navigation'
import type { ComputerSource } from '../navigation/use-computer-source'
import { SETTINGS_SCREENS } from '../settings/settings-screens'
import type { Shell } from '../use-shell'
import { AccountButton } from './AccountButton'
import { ChatSourceTabs } from './ChatSourceTabs'
import './bars.css'

function useTitle(at: Navigation, computer: ComputerSource, chat?: SessionSummary): string {
  const { t } = useI18n()
  if (at.module === 'vault') return t('nav.vault')
  if (at.module === 'miniprog') return t('nav.miniprog')
  if (at.module === 'settings') return t(SETTINGS_SCREENS[at.settingsScreen].title)
  if (at.chatSource === 'computer') {
    return computer.ui.inChat ? computer.ui.title || t('chat.new') : t('nav.chat')
  }
  return at.inChat ? ownTitle(chat?.title) || t('chat.new') : t('nav.chat')
}

/** The phone's own chat that is open; none while it is new. */
function useOpenChat(at: Navigation) {
  const client = useClient()
  const openId = openChatId(at)
  return useStore(client.sessionList, ({ sessions }) => sessions?.find(({ id }) => id === openId))
}

export function ShellTopBar({ shell }: { shell: Shell }) {
  const { t } = useI18n()
  const { account, navigation, computer, split, splitSide, hasSideRail } = shell
  const { at, go, switchModule } = navigation
  const isChat = at.module === 'chat'
  const inLocalChat = isChat && at.chatSource === 'local' && at.inChat
  const chat = useOpenChat(at)
  const chatOrbelId = useStore(useClient().orbelRoster, (known) => orbelIdOfChat(chat, known))

  const { leaveChat } = shell
  const settingsParent = at.module === 'settings' && SETTINGS_SCREENS[at.settingsScreen].parent
  const chatBack =
    leaveChat && !hasSideRail ? { label: t('chat.sessions'), onBack: leaveChat } : undefined
  const back = settingsParent
    ? {
        label: t('mobile.link_viewer.back'),
        onBack: () => go({ settingsScreen: settingsParent }),
      }
    : chatBack

  const titleAction = () => {
    if (!inLocalChat) return undefined
    if (chatOrbelId) {
      const showDetails = () => go({ showChatPanel: false, orbelDetailsId: chatOrbelId })
      return { label: t('orbels.details'), onClick: showDetails }
    }
    // On Android the way back is never far from the thumb.
    if (IS_ANDROID || !leaveChat) return undefined
    const showChats = () => go({ showChatPanel: false, showSessions: true })
    return { label: t('chat.sessions'), onClick: showChats, hasList: true }
  }

  const togglePanel = () =>
    split
      ? splitSide.setSide(splitSide.side === 'right' ? 'none' : 'right')
      : go({ showSessions: false, showChatPanel: !at.showChatPanel })

  return (
    <TopBar
      title={useTitle(at, computer, chat)}
      isInChat={leaveChat !== undefined}
      isCloudSession={inLocalChat && chat?.cloudChat === true}
      titleAction={titleAction()}
      back={back}
      account={
        hasSideRail ? undefined : { auth: account.auth, onOpen: () => switchModule('settings') }
      }
      sessionList={
        isChat && split
          ? {
              open: splitSide.side === 'left',
              onToggle: () => splitSide.setSide(splitSide.side === 'left' ? 'none' : 'left'),
            }
          : undefined
      }
      chatPanel={
        inLocalChat && !hasSideRail
          ? { open: split ? splitSide.side === 'right' : at.showChatPanel, onToggle: togglePanel }
          : undefined
      }
      sourceTabs={
        isChat && account.auth.accessToken ? (
          <ChatSourceTabs source={at.chatSource} computer={computer} />
        ) : undefined
      }
    />
  )
}

interface TopBarProps {
  title: string
  /** A chat covers the list of chats. */
  isInChat: boolean
  isCloudSession: boolean
  /** Opens the details of the orbel whose chat is open, or the list of the other chats. */
  titleAction?: { label: string; onClick: () => void; hasList?: boolean }
  /** Takes the place of the avatar. */
  back?: { label: string; onBack: () => void }
  /** Absent beside a side rail, which shows it there. */
  account?: { auth: AuthState; onOpen: () => void }
  sessionList?: { open: boolean; onToggle: () => void }
  chatPanel?: { open: boolean; onToggle: () => void }
  sourceTabs?: ReactNode
}

function TopBar({
  title,
  isInChat,
  isCloudSession,
  titleAction,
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
        <AccountButton
          className="m-top-bar-account"
          auth={account.auth}
          avatarSize={30}
          onClick={account.onOpen}
        />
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
        {titleAction ? (
          <button type="button" title={titleAction.label} onClick={titleAction.onClick}>
            {text}
            {titleAction.hasList && <IconChevronDown size={16} />}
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
