import { type ReactNode, useMemo } from 'react'
import { useLate } from '@/foundation/async/use-late'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { latestUserMessageTime } from '@/foundation/records/chat-interactions'
import type { ArtifactMirrorItem, ChatMessage } from '@/foundation/records/chat-records'
import { useStore } from '@/foundation/state/store'
import { ChatPeerTip } from '@/talk/message/ChatPeerTip'
import {
  isFreeChat,
  shouldShowProcess,
  shouldShowProcessDetails,
} from '@/talk/message/display-rules'
import { MessageRow } from '@/talk/message/MessageRow'
import type { MessageActions } from '@/talk/message/message-actions'
import { isPeerOrigin, parsePeerTip } from '@/talk/message/peer-tip'
import type { ChatScreen } from '../screen/chat-screen'
import { knownOrbel } from '../state/chat-orbel'
import { MessageEditForm } from './MessageEditForm'
import { quoteOf } from './quoted-message'
import { useMessageAvatars } from './use-message-avatars'
import type { ShownMessages } from './use-shown-messages'

const NO_FILES: ArtifactMirrorItem[] = []

/** How the list draws a message of the open chat. */
export function useRowDrawing(
  screen: ChatScreen,
  { chat, messages, isStreaming, streamingId }: ShownMessages,
  actions: MessageActions,
): (message: ChatMessage) => ReactNode {
  const { t } = useI18n()
  const { composer, core, editing, home, orbels } = screen
  const { client, store } = core
  const settings = useStore(client.chatSettings, (chosen) => chosen)
  const edit = useStore(store, (state) => state.edit)
  const isPreparing = useStore(store, (state) => (chat?.id ?? '') in state.preparingBySession)
  const avatars = useMessageAvatars(chat, screen)

  const isCloud = chat?.cloudChat === true
  const artifacts = (isCloud && chat.workspaceArtifacts) || NO_FILES
  const filesByMessage = useMemo(() => groupByMessage(artifacts), [artifacts])

  // The end of a reply changes much on the screen: its markdown need not come in the same moment.
  const lateStreamingId = useLate(streamingId)
  const turnId = messages.find(({ id }) => id === streamingId)?.logicalTurnId

  return (msg) => {
    if (isPeerOrigin(msg.origin)) {
      return (
        <ChatPeerTip
          key={msg.id}
          content={msg.content}
          origin={msg.origin}
          peerOrbel={knownOrbel(orbels, parsePeerTip(msg.content)?.orbelId)}
          onOpenOrbel={(orbelId, homeSessionId) =>
            void home.orbelChats.openPeerOrbel(orbelId, homeSessionId ?? undefined)
          }
        />
      )
    }
    if (edit?.messageId === msg.id) {
      const all = chat?.messages ?? []
      return (
        <MessageEditForm
          key={msg.id}
          edit={edit}
          editing={editing}
          laterCount={all.length - 1 - all.findIndex(({ id }) => id === msg.id)}
          models={composer.canChooseModel ? composer.models : []}
        />
      )
    }
    const isStreamingMsg = msg.id === streamingId || msg.id === lateStreamingId
    return (
      <MessageRow
        key={msg.id}
        msg={msg}
        isStreamingMsg={isStreamingMsg}
        isTurnRunning={isStreamingMsg || (turnId !== undefined && msg.logicalTurnId === turnId)}
        isPreparing={isPreparing && isStreamingMsg}
        hideTurnArtifacts={isStreamingMsg}
        showProcess={shouldShowProcess(chat)}
        showThinking={shouldShowProcessDetails(chat)}
        processingOnly={chat?.responseMode === 'high-responsiveness'}
        isCloudSession={isCloud}
        orbelChatId={isCloud && chat.orbelId ? chat.id : undefined}
        cloudArts={filesByMessage.get(msg.id) ?? NO_FILES}
        freeChatEnabled={isFreeChat(chat, settings)}
        canEdit={!isStreaming}
        userAvatar={avatars.user}
        assistantAvatar={avatars.assistant}
        models={composer.models}
        actions={actions}
        reactable={isCloud && !chat?.groupHub}
        {...(isCloud && quoteOf(msg, messages, t))}
        latestUserReplyAt={msg.interactions ? latestUserMessageTime(chat?.messages ?? []) : 0}
      />
    )
  }
}

function groupByMessage(
  files: ArtifactMirrorItem[],
): Map<string | undefined, ArtifactMirrorItem[]> {
  const groups = new Map<string | undefined, ArtifactMirrorItem[]>()
  for (const file of files) {
    const group = groups.get(file.messageId)
    if (group) group.push(file)
    else groups.set(file.messageId, [file])
  }
  return groups
}
