import { LocalChatScreen } from '@/chat/LocalChatScreen'
import { useAccountAuth } from '@/client/ClientProvider'
import type { Shell } from '../use-shell'
import { ComputerChatScreen } from './late-screens'

/** The chats of the chosen source. Changing it replaces one screen by the other. */
export function ChatPane({ shell }: { shell: Shell }) {
  const { account, navigation, computer, split, splitSide } = shell
  const { at, go } = navigation
  const { auth } = account

  const accountAuth = useAccountAuth()

  if (at.chatSource === 'computer' && accountAuth) {
    return (
      <ComputerChatScreen
        auth={accountAuth}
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
      navigation={navigation}
      beside={split ? splitSide : null}
      onOpenVaultFile={(path) => go({ vaultTarget: { path, ts: Date.now() }, module: 'vault' })}
      stackInstant={shell.stackInstant}
      onOpenFullSessionList={shell.openFullSessionList}
      onOpenOrbelDetails={(orbelDetailsId) => go({ showChatPanel: false, orbelDetailsId })}
    />
  )
}
