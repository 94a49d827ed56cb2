import { useMemo } from 'react'
import { currentDeviceId } from '@/api/account/device-identity'
import type { CloudAuth } from '@/api/http/client-headers'
import { LocalChatScreen } from '@/chat/LocalChatScreen'
import { useClient } from '@/client/ClientProvider'
import { ComputerChatScreen } from '@/computer/ComputerChatScreen'
import type { Shell } from '../use-shell'

/** The chats of the chosen source. Changing it replaces one screen by the other. */
export function ChatPane({ shell }: { shell: Shell }) {
  const client = useClient()
  const { account, navigation, computer, questions, split, splitSide } = shell
  const { at, go } = navigation
  const { auth } = account

  // The computer's chats need only a sign-in, not an account with cloud chats.
  const deviceAuth = useMemo<CloudAuth | null>(
    () =>
      auth.accessToken
        ? {
            webUrl: auth.webUrl || client.getServerUrl(),
            accessToken: auth.accessToken,
            deviceId: currentDeviceId(),
          }
        : null,
    [auth.accessToken, auth.webUrl, client],
  )

  if (at.chatSource === 'computer' && deviceAuth) {
    return (
      <ComputerChatScreen
        auth={deviceAuth}
        accountLabel={auth.user?.username ?? ''}
        accountAvatar={auth.avatar ?? null}
        active={at.module === 'chat'}
        backSignal={computer.backSignal}
        bindHostRequest={computer.bindHostRequest}
        onAbandoned={computer.switchToLocal}
        onSwitchLocal={computer.switchToLocal}
        onUiState={computer.onUiState}
      />
    )
  }

  return (
    <LocalChatScreen
      user={auth.user}
      userAvatar={auth.avatar ?? null}
      showSessions={at.showSessions}
      setShowSessions={(showSessions) => go({ showSessions })}
      showChatPanel={at.showChatPanel}
      setShowChatPanel={(showChatPanel) => go({ showChatPanel })}
      beside={split ? splitSide : null}
      selectedId={at.selectedSessionId}
      setSelectedId={(selectedSessionId) => go({ selectedSessionId })}
      onShow={({ title, orbelId, isCloud }) =>
        go({
          ...(title !== undefined && { chatTitle: title }),
          ...(orbelId !== undefined && { chatOrbelId: orbelId }),
          ...(isCloud !== undefined && { isCloudSession: isCloud }),
        })
      }
      onOpenVaultFile={(path) => go({ vaultTarget: { path, ts: Date.now() }, module: 'vault' })}
      inChat={at.inConversation}
      setInChat={(inConversation) => go({ inConversation })}
      stackInstant={shell.stackInstant}
      onOpenFullSessionList={shell.openFullSessionList}
      pendingAskUser={questions.pending}
      onRespondAskUser={questions.respond}
      requests={at.chatRequests}
      onRequestTaken={navigation.forgetRequest}
      desktopViewAuth={deviceAuth}
      onOpenOrbelDetails={(orbelDetailsId) => go({ showChatPanel: false, orbelDetailsId })}
    />
  )
}
