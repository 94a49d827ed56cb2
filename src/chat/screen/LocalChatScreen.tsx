import { useCallback } from 'react'
import { useClient } from '@/client/ClientProvider'
import { useSecretPasteGuard } from '@/talk/paste-guard/use-secret-paste-guard'
import { ConversationView } from '../conversation/ConversationView'
import { ChatStack } from '../home/ChatStack'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'
import { useChatScreen } from './use-chat-screen'

/** The chats of the phone: their home, and the open one above it. */
export function LocalChatScreen(props: LocalChatScreenProps) {
  const client = useClient()
  const getClient = useCallback(() => client, [client])
  const { confirmSecretPaste, secretPasteDialog } = useSecretPasteGuard(getClient)
  const screen = useChatScreen(props, confirmSecretPaste)
  return (
    <>
      <ChatStack screen={screen}>
        <ConversationView screen={screen} />
      </ChatStack>
      {secretPasteDialog}
    </>
  )
}
