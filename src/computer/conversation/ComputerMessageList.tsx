import { Fragment, type ReactNode, useEffect, useMemo, useState } from 'react'
import type { AvatarState } from '@/api/media/avatar-state'
import { orderFreeChatMessages } from '@/engine/free-chat/free-chat-order'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { Listeners } from '@/foundation/state/listeners'
import { useStore } from '@/foundation/state/store'
import { IconMonitor } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { AskUserCard } from '@/talk/interactions/AskUserCard'
import { shouldShowProcess, shouldShowProcessDetails } from '@/talk/message/display-rules'
import { MessageUserAvatar } from '@/talk/message/UserAvatar'
import { FinishedReply } from '@/talk/message-list/FinishedReply'
import { MessageList } from '@/talk/message-list/MessageList'
import type { ListRequests } from '@/talk/message-list/use-list-scroll'
import { COMPUTER_TEXTS } from '../computer-texts'
import { ArtifactFold } from '../files/ArtifactFold'
import type { HarnessMirrorItem } from '../files/workspace-mirror'
import type { HarnessMessage, HarnessSessionView } from '../link/harness-records'
import { ComputerMessage } from '../message/ComputerMessage'
import { ComputerPermissionPrompt } from '../message/ComputerPermissionPrompt'
import type { ComputerChat } from '../screen/computer-chat'
import { replaceEdit } from '../screen/computer-core'
import { computerUiState } from '../screen/ui-state'
import { isSendingIn } from '../sending/outbox'
import { isRunning, isStreaming, speakerOf, streamingMessageId } from '../session/reply-state'
import { QueuedMessage } from './QueuedMessage'
import { ReplyNotices } from './ReplyNotices'
import { RewindEditBox } from './RewindEditBox'

interface ComputerMessageListProps {
  chat: ComputerChat
  accountLabel: string
  accountAvatar: AvatarState | null
}

/** What was said in the open session, and what waits there for the user. */
export function ComputerMessageList({
  chat,
  accountLabel,
  accountAvatar,
}: ComputerMessageListProps) {
  const { store } = chat.core
  const view = useStore(store, (state) => state.view)
  const catalog = useStore(store, (state) => state.catalog)
  const edit = useStore(store, (state) => state.edit)
  const isSending = useStore(store, ({ outbox, openSessionId }) =>
    isSendingIn(outbox, openSessionId),
  )
  const items = useStore(chat.files.store, (state) => state.items)
  const [requests] = useState<ListRequests>(() => ({
    bottomRequests: new Listeners(),
    messageRequests: new Listeners(),
  }))
  const filesOf = useMemo(() => filesByMessage(items), [items])
  const avatar = useMemo(
    () => (
      <MessageUserAvatar
        username={accountLabel}
        avatar={accountAvatar}
        fallback={COMPUTER_TEXTS.you}
      />
    ),
    [accountLabel, accountAvatar],
  )
  const onEdit = useMemo(
    () =>
      ({ id: messageId, content: text }: HarnessMessage) => {
        replaceEdit(chat.core, { messageId, text })
        // What failed before is not about this message, and would stand in its form.
        chat.core.store.set({ errorText: null })
      },
    [chat],
  )
  useFollowOwnWords(chat, requests)
  if (!view || !catalog) return null

  const { session, messages, messagesTruncated } = view
  const running = isRunning(view)
  const showProcess = shouldShowProcess(session)
  const looseFiles = filesOf.get(undefined)
  return (
    <Fragment key={session.id}>
      <FinishedReply messages={messages} isStreaming={running} />
      <MessageList
        requests={requests}
        sessionId={`${catalog.hostDeviceId} ${session.id}`}
        messages={inDisplayOrder(view)}
        before={
          <>
            {messagesTruncated && <p className="m-older-left-out">{COMPUTER_TEXTS.olderLeftOut}</p>}
            {looseFiles && <ArtifactFold items={looseFiles} onOpen={chat.files.open} />}
            {messages.length === 0 && <NothingSaid chat={chat} sessionId={session.id} />}
          </>
        }
        drawRow={(message) =>
          message.id === edit?.messageId ? (
            <RewindEditBox
              key={message.id}
              chat={chat}
              edit={edit}
              view={view}
              canSend={!isSending}
            />
          ) : (
            <ComputerMessage
              key={message.id}
              message={message}
              models={catalog.models}
              artifacts={filesOf.get(message.id)}
              isStreaming={isStreaming(view, message)}
              showProcess={showProcess}
              showThinking={shouldShowProcessDetails(session)}
              processingOnly={session.responseMode === 'high-responsiveness'}
              speaker={speakerOf(message, session, catalog)}
              showSpeakerName={session.groupHub === true}
              userAvatar={avatar}
              onOpenArtifact={chat.files.open}
              onEdit={running || isSending ? undefined : onEdit}
              onStop={chat.sending.stop}
            />
          )
        }
        after={
          <>
            <QueuedMessages chat={chat} sessionId={session.id} userAvatar={avatar} />
            <ReplyNotices chat={chat} />
            <Prompts chat={chat} />
          </>
        }
      />
    </Fragment>
  )
}

function NothingSaid({ chat, sessionId }: { chat: ComputerChat; sessionId: string }) {
  const { t } = useI18n()
  const { store } = chat.core
  const isSending = useStore(store, ({ outbox }) =>
    outbox.some((turn) => turn.sessionId === sessionId),
  )
  const hostName = useStore(store, (state) => computerUiState(state).hostName)
  if (isSending) return null
  return (
    <Placeholder icon={<IconMonitor size={26} />} title={t('chat.empty_greeting')}>
      {hostName}
    </Placeholder>
  )
}

function filesByMessage(items: HarnessMirrorItem[]) {
  const files = new Map<string | undefined, HarnessMirrorItem[]>()
  for (const item of items) {
    files.set(item.messageId, [...(files.get(item.messageId) ?? []), item])
  }
  return files
}

/** In a free chat people write while others do: there the time decides. */
function inDisplayOrder(view: HarnessSessionView): HarnessMessage[] {
  const { freeChat, freeChatPairReorder } = view.session
  if (!freeChat) return view.messages
  return orderFreeChatMessages(view.messages, {
    sessionFreeChat: true,
    streamingAssistantId: streamingMessageId(view),
    pairReorder: freeChatPairReorder === true,
  })
}

/** Whoever writes, or is asked, sees it; so does whoever gets an edit back. */
function useFollowOwnWords(
  { core: { store } }: ComputerChat,
  { bottomRequests, messageRequests }: ListRequests,
): void {
  const sent = useStore(store, ({ outbox }) => outbox.at(-1)?.intentId)
  const asked = useStore(store, (state) => state.permission?.request.id ?? state.question?.id)
  const editedId = useStore(store, ({ edit }) => edit?.isBack && edit.messageId)
  useEffect(() => {
    if (sent || asked) bottomRequests.notify()
  }, [sent, asked, bottomRequests])
  useEffect(() => {
    if (editedId) messageRequests.notify(editedId)
  }, [editedId, messageRequests])
}

interface QueuedMessagesProps {
  chat: ComputerChat
  sessionId: string
  userAvatar: ReactNode
}

function QueuedMessages({ chat, sessionId, userAvatar }: QueuedMessagesProps) {
  const outbox = useStore(chat.core.store, (state) => state.outbox)
  return outbox
    .filter((turn) => turn.sessionId === sessionId)
    .map((turn) => (
      <QueuedMessage
        key={turn.intentId}
        turn={turn}
        sending={chat.sending}
        userAvatar={userAvatar}
      />
    ))
}

function Prompts({ chat: { core, prompts } }: { chat: ComputerChat }) {
  const permission = useStore(core.store, (state) => state.permission)
  const question = useStore(core.store, (state) => state.question)
  return (
    <>
      {permission && (
        <ComputerPermissionPrompt
          key={permission.request.id}
          request={permission.request}
          onRespond={prompts.answerPermission}
        />
      )}
      {question && (
        <AskUserCard
          request={question}
          onSubmit={prompts.answerQuestion}
          onCancel={() => prompts.answerQuestion(null)}
        />
      )}
    </>
  )
}
