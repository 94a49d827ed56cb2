import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Navigation } from '../navigation/navigation'
import type { ComputerSource } from '../navigation/use-computer-source'
import { SETTINGS_TITLE_KEYS } from '../settings/settings-screens'
import type { Shell } from '../use-shell'
import { ChatSourceTabs } from './ChatSourceTabs'
import { TopBar } from './TopBar'

function useTitle(at: Navigation, computer: ComputerSource): string {
  const { t } = useI18n()
  if (at.module === 'vault') return t('nav.vault')
  if (at.module === 'miniprog') return t('nav.miniprog')
  if (at.module === 'settings') return t(SETTINGS_TITLE_KEYS[at.settingsScreen])
  if (at.chatSource === 'computer') {
    return computer.ui.inChat ? computer.ui.title || t('chat.new') : t('nav.chat')
  }
  return at.inConversation ? at.chatTitle || t('chat.new') : t('nav.chat')
}

export function ShellTopBar({ shell }: { shell: Shell }) {
  const { t } = useI18n()
  const { account, navigation, computer, split, splitSide, hasSideRail } = shell
  const { at, go, switchModule } = navigation
  const isChat = at.module === 'chat'
  const inLocalChat = isChat && at.chatSource === 'local' && at.inConversation
  const { chatOrbelId } = at

  const { leaveSettingsScreen, leaveChat } = shell
  const chatBack =
    leaveChat && !hasSideRail ? { label: t('chat.sessions'), onBack: leaveChat } : undefined
  const back = leaveSettingsScreen
    ? { label: t('mobile.link_viewer.back'), onBack: leaveSettingsScreen }
    : chatBack

  const togglePanel = () =>
    split
      ? splitSide.setSide(splitSide.side === 'right' ? 'none' : 'right')
      : go({ showSessions: false, showChatPanel: !at.showChatPanel })

  return (
    <TopBar
      title={useTitle(at, computer)}
      isInChat={leaveChat !== undefined}
      isCloudSession={inLocalChat && at.isCloudSession}
      onTitleClick={
        inLocalChat && chatOrbelId
          ? () => go({ showChatPanel: false, orbelDetailsId: chatOrbelId })
          : undefined
      }
      back={back}
      account={
        hasSideRail
          ? undefined
          : {
              auth: account.auth,
              grantCount: account.auth.creditGrants?.count ?? 0,
              onOpen: () => switchModule('settings'),
            }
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
