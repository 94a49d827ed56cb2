import { useMemo } from 'react'
import { currentDeviceId } from '@/api/account/device-identity'
import type { CloudAuth } from '@/api/http/client-headers'
import { LocalChatScreen } from '@/chat/screen/LocalChatScreen'
import { useClient } from '@/client/ClientProvider'
import { ComputerChatScreen } from '@/computer/ComputerChatScreen'
import { IS_ANDROID } from '@/platform/platform-name'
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

  const setInChat = (inConversation: boolean) => go({ inConversation })
  return (
    <LocalChatScreen
      user={auth.user}
      userAvatar={auth.avatar ?? null}
      showSessions={at.showSessions}
      setShowSessions={(showSessions) => go({ showSessions })}
      showChatPanel={at.showChatPanel}
      setShowChatPanel={(showChatPanel) => go({ showChatPanel })}
      split={split}
      splitSide={splitSide.side}
      onSplitSideChange={splitSide.setSide}
      selectedId={at.selectedSessionId}
      setSelectedId={(selectedSessionId) => go({ selectedSessionId })}
      onTitleChange={(title) => go({ chatTitle: title ?? null })}
      onChatOrbelChange={(orbel) => go({ chatOrbelId: orbel?.orbelId ?? null })}
      onCloudSessionChange={(isCloudSession) => go({ isCloudSession })}
      onOpenVaultFile={(path) => go({ vaultTarget: { path, ts: Date.now() }, module: 'vault' })}
      isAndroid={IS_ANDROID}
      androidInChat={at.inConversation}
      setAndroidInChat={setInChat}
      iosInChat={at.inConversation}
      setIosInChat={setInChat}
      stackInstant={shell.stackInstant}
      onOpenFullSessionList={shell.openFullSessionList}
      pendingAskUser={questions.pending}
      onRespondAskUser={questions.respond}
      composerSeed={at.composerSeed}
      onComposerSeedConsumed={() => go({ composerSeed: null })}
      butlerAsk={at.butlerAsk}
      onButlerAskConsumed={() => go({ butlerAsk: null })}
      cloudHomeOpen={at.cloudHomeOpen}
      onCloudHomeOpenConsumed={() => go({ cloudHomeOpen: null })}
      desktopViewAuth={deviceAuth}
      onOpenOrbelDetails={(orbelDetailsId) => go({ showChatPanel: false, orbelDetailsId })}
    />
  )
}
