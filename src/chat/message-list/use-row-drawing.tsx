import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { useAccount } from '@/client/ClientProvider'
import type { SessionDetail } from '@/client/chats/session-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Translate } from '@/foundation/i18n/translate'
import { latestUserMessageTime } from '@/foundation/records/chat-interactions'
import type { ArtifactMirrorItem, ChatMessage } from '@/foundation/records/chat-records'
import { useStore } from '@/foundation/state/store'
import { OrbelAvatar } from '@/orbels/faces/avatar/OrbelAvatar'
import { AvatarMarkById } from '@/orbels/faces/avatar/OrbelAvatarMark'
import { ChatPeerTip } from '@/talk/message/ChatPeerTip'
import {
  isFreeChat,
  shouldShowProcess,
  shouldShowProcessDetails,
} from '@/talk/message/display-rules'
import { MessageRow } from '@/talk/message/MessageRow'
import type { MessageActions } from '@/talk/message/message-actions'
import { isPeerOrigin, parsePeerTip } from '@/talk/message/peer-tip'
import { MessageUserAvatar } from '@/talk/message/UserAvatar'
import type { ChatScreen } from '../screen/chat-screen'
import { removedByEdit } from '../sending/use-message-edit'
import { displayOrbel, knownOrbel } from '../state/chat-orbel'
import { isReadOnly } from '../state/chat-screen-state'
import { MessageEditForm } from './MessageEditForm'
import { messageSnippet } from './message-snippet'
import { findReplyLinks } from './reply-links'
import type { ShownMessages } from './use-shown-messages'

const NO_FILES: ArtifactMirrorItem[] = []
const NO_LINKS = new Map<string, string>()

/** How the list draws a message of the open chat. */
export function useRowDrawing(
  screen: ChatScreen,
  { chat, messages, isStreaming, isPreparing, streamingId }: ShownMessages,
  actions: MessageActions,
): (message: ChatMessage) => ReactNode {
  const { t } = useI18n()
  const { composer, core, editing, home, orbels } = screen
  const { client, store } = core
  const settings = useStore(client.chatSettings, (chosen) => chosen)
  const edit = useStore(store, (state) => state.edit)
  const avatars = useMessageAvatars(chat, screen)

  const isCloud = chat?.cloudChat === true
  const artifacts = (isCloud && chat.workspaceArtifacts) || NO_FILES
  const filesByMessage = useMemo(() => groupByMessage(artifacts), [artifacts])

  // The end of a reply changes much on the screen: its markdown need not come in the same moment.
  const lateStreamingId = useLate(streamingId)
  const turnId = messages.find(({ id }) => id === streamingId)?.logicalTurnId
  const replyLinks = useMemo(
    () => (chat?.showReplyLinks ? findReplyLinks(chat.messages, messages) : NO_LINKS),
    [chat, messages],
  )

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
      return (
        <MessageEditForm
          key={msg.id}
          edit={edit}
          editing={editing}
          laterCount={chat ? removedByEdit(chat, msg.id).length - 1 : 0}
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
        memoryCardSessionId={isCloud ? chat.id : undefined}
        cloudArts={filesByMessage.get(msg.id) ?? NO_FILES}
        freeChatEnabled={isFreeChat(chat, settings)}
        canEdit={!isStreaming && !isReadOnly(chat)}
        userAvatar={avatars.user}
        assistantAvatar={avatars.assistant}
        models={composer.models}
        actions={actions}
        reactable={isCloud && !chat?.groupHub && !isReadOnly(chat)}
        {...(isCloud && quoteOf(msg, messages, t))}
        {...replyLinkOf(replyLinks.get(msg.id), messages, t)}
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

/** How a row names the message that the user answered with it; one that is shown can be gone to. */
function quoteOf(
  { quoteMessageId }: ChatMessage,
  shown: readonly ChatMessage[],
  t: Translate,
): { quoteLabel?: string; quoteTargetId?: string } {
  if (!quoteMessageId) return {}
  const text = beginningOf(quoteMessageId, shown, t)
  if (!text) return { quoteLabel: t('chat.quote.earlier') }
  return { quoteLabel: t('chat.quote.reply_to', { text }), quoteTargetId: quoteMessageId }
}

function replyLinkOf(
  answeredId: string | undefined,
  shown: readonly ChatMessage[],
  t: Translate,
): { answeredText?: string; answeredId?: string } {
  if (!answeredId) return {}
  const answeredText = beginningOf(answeredId, shown, t)
  return answeredText ? { answeredText, answeredId } : { answeredText: t('chat.quote.earlier') }
}

function beginningOf(messageId: string, shown: readonly ChatMessage[], t: Translate) {
  const message = shown.find(({ id }) => id === messageId)
  return message && messageSnippet(message, t('chat.quote.image'))
}

const SIZE = 28

/** Tells those who don't see the picture who speaks. */
const Speaker = ({ name, children }: { name: string; children: ReactNode }) => (
  <span role="img" aria-label={name}>
    {children}
  </span>
)

/** Made once, not for each row. */
function useMessageAvatars(chat: SessionDetail | null, { orbels }: ChatScreen) {
  const username = useAccount((account) => account.user?.username)
  const userAvatar = useAccount((account) => account.avatar ?? null)
  const isCloud = chat?.cloudChat === true
  const orbel = displayOrbel(chat, orbels)
  const own = useMemo(
    () => (
      <Speaker name={username ?? ''}>
        <MessageUserAvatar username={username} avatar={userAvatar} />
      </Speaker>
    ),
    [username, userAvatar],
  )
  const assistant = useMemo(() => {
    const picture = () => {
      if (orbel) return <OrbelAvatar orbel={orbel} size={SIZE} />
      if (isCloud) return <AvatarMarkById avatarId="butler" size={SIZE} />
      return <span className="m-letter-mark">O</span>
    }
    return <Speaker name={orbel?.name ?? 'Orbel'}>{picture()}</Speaker>
  }, [orbel, isCloud])
  return { user: own, assistant }
}

/** A value as it was a moment ago, so that what follows from a change has a task of its own. */
function useLate<T>(value: T): T {
  const [late, setLate] = useState(value)
  useEffect(() => {
    const timer = setTimeout(() => setLate(() => value))
    return () => clearTimeout(timer)
  }, [value])
  return late
}
