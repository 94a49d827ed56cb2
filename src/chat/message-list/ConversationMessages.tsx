import { useEffect } from 'react'
import { resolveCloudActivityChip } from '@/api/chat/cloud-activity-chip'
import type { SessionDetail } from '@/client/chats/session-records'
import { DesktopHandoffCard } from '@/computer/desktop-view/DesktopHandoffCard'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { AskUserAnswer } from '@/foundation/records/chat-records'
import { useStore } from '@/foundation/state/store'
import { NetworkError } from '@/foundation/widgets/NetworkError'
import { Spinner } from '@/foundation/widgets/Spinner'
import { OrbelAvatar } from '@/orbels/faces/avatar/OrbelAvatar'
import { AvatarMarkById } from '@/orbels/faces/avatar/OrbelAvatarMark'
import { AskUserCard } from '@/talk/interactions/AskUserCard'
import type { MessageActions } from '@/talk/message/message-actions'
import { FinishedReply } from '@/talk/message-list/FinishedReply'
import { MessageList } from '@/talk/message-list/MessageList'
import type { ChatScreen } from '../screen/chat-screen'
import { displayOrbel } from '../state/chat-orbel'
import { openTurn } from '../state/chat-screen-state'
import { useAwaitsUser, usePendingQuestion } from '../turns/pending-question'
import { continuableReply } from '../turns/use-reply-control'
import { DiagnosticsLine } from './DiagnosticsLine'
import { EmptyGreeting } from './EmptyGreeting'
import { ErrorNotice } from './ErrorNotice'
import './message-list.css'
import { imChannelLabel } from '@/foundation/i18n/im-channel'
import { useRowDrawing } from './use-row-drawing'
import { useShownMessages } from './use-shown-messages'

interface ConversationMessagesProps {
  /** Null for a new chat. */
  sessionId: string | null
  screen: ChatScreen
  actions: MessageActions
  /** Shows a screen of the cloud computer, for the user to work on. */
  onOpenDesktop: (screenId: string) => void
}

/** The messages of the open chat, and what stands in their place while there are none. */
export function ConversationMessages({
  sessionId,
  screen,
  actions,
  onOpenDesktop,
}: ConversationMessagesProps) {
  const { core, loadOlderPage, retryLoad } = screen
  const shown = useShownMessages(core)
  const { chat, messages, isStreaming } = shown
  const drawRow = useRowDrawing(screen, shown, actions)
  const load = useStore(core.store, (state) => state.load.status)
  const isEmpty = load === 'idle' && !isStreaming && (!sessionId || chat?.messages.length === 0)
  const hasOlder = chat?.hasOlderMessages === true

  return (
    <>
      <FinishedReply messages={messages} isStreaming={isStreaming} />
      <MessageList
        requests={core}
        sessionId={sessionId}
        messages={messages}
        drawRow={drawRow}
        loadOlder={hasOlder ? () => void loadOlderPage() : undefined}
        before={
          <>
            {chat && <DiagnosticsLine core={core} chat={chat} />}
            {hasOlder && <OlderMessagesButton sessionId={sessionId} screen={screen} />}
          </>
        }
        after={
          <>
            {load === 'loading' && <ChatSkeleton />}
            {load === 'network' && <NetworkError onRetry={retryLoad} />}
            {isEmpty && <EmptyGreeting screen={screen} />}
            {chat?.cloudChat && !chat.groupHub && <CloudAgentStatus chat={chat} screen={screen} />}
            <PendingQuestion sessionId={sessionId} screen={screen} onOpenDesktop={onOpenDesktop} />
            {!isStreaming && <ReplyError sessionId={sessionId} screen={screen} />}
          </>
        }
      />
    </>
  )
}

interface PartProps {
  sessionId: string | null
  screen: ChatScreen
}

function OlderMessagesButton({ sessionId, screen: { core, loadOlderPage } }: PartProps) {
  const { t } = useI18n()
  const isLoading = useStore(core.store, (state) => state.loadingOlderId === sessionId)
  return (
    <button
      type="button"
      className="m-button is-small is-quiet m-older-messages"
      disabled={isLoading}
      onClick={() => void loadOlderPage()}
    >
      {isLoading && <Spinner />}
      {t(isLoading ? 'chat.loading_older' : 'chat.load_older')}
    </button>
  )
}

/** Says that the agent works on, though no reply is being written. */
function CloudAgentStatus({ chat, screen }: { chat: SessionDetail; screen: ChatScreen }) {
  const { t } = useI18n()
  const { core, orbels } = screen
  const streaming = useStore(core.store, (state) => openTurn(state) !== undefined)
  const status = resolveCloudActivityChip({
    activity: chat.cloudAgentActivity,
    streaming,
    pendingAskUser: useAwaitsUser(chat),
  })
  if (status.kind === 'hidden') return null
  const orbel = displayOrbel(chat, orbels)
  const lanes = status.lanes.map(({ kind, title }) => {
    const channel = kind === 'paperclip' ? t('paperclip.nav') : imChannelLabel(kind, t)
    return [channel, title?.trim()].filter(Boolean).join(' · ')
  })
  return (
    <p className="m-agent-status" role="status">
      {orbel ? (
        <OrbelAvatar orbel={orbel} size={24} />
      ) : (
        <AvatarMarkById avatarId="butler" size={24} />
      )}
      {t('cloud_jobs.status.working', { name: orbel?.name.trim() || 'Orbel' })}
      <span className="m-typing-dots" />
      {lanes.length > 0 && (
        <span className="m-agent-lanes" title={lanes.join('\n')}>
          {t('chat.agent.background', { jobs: lanes.join(' · ') })}
        </span>
      )}
    </p>
  )
}

/** What the agent waits for; shown at once, wherever the user reads. */
function PendingQuestion({
  sessionId,
  screen: { core },
  onOpenDesktop,
}: PartProps & Pick<ConversationMessagesProps, 'onOpenDesktop'>) {
  const request = usePendingQuestion(sessionId)
  const requestId = request?.id
  useEffect(() => {
    if (requestId) core.bottomRequests.notify()
  }, [core, requestId])
  if (!request) return null
  const respond = (answers: AskUserAnswer[], cancelled = false) =>
    core.client
      .respondToAskUser({ requestId: request.id, answers, cancelled })
      .catch((error) => console.error('Failed to respond to ask.user', error))
  if (request.handoff) {
    return (
      <DesktopHandoffCard
        request={request}
        handoff={request.handoff}
        onSubmit={respond}
        onOpenDesktop={onOpenDesktop}
      />
    )
  }
  return (
    <AskUserCard
      request={request}
      onSubmit={(answers) => void respond(answers)}
      onCancel={() => void respond([], true)}
    />
  )
}

function ReplyError({ sessionId, screen: { core, errors, reply } }: PartProps) {
  const notice = useStore(core.store, (state) => state.chatErrorBySession[sessionId ?? ''])
  const canContinue = useStore(core.store, (state) => continuableReply(state) !== undefined)
  if (!sessionId || !notice) return null
  return (
    <ErrorNotice
      error={notice.error}
      onDismiss={() => errors.clearChatError(sessionId)}
      onContinue={canContinue ? () => void reply.continueFromErrorNotice() : undefined}
    />
  )
}

/** Where the messages will be, while they are being fetched. */
const ChatSkeleton = () => (
  <div className="m-chat-skeleton" aria-busy="true" aria-live="polite">
    <div aria-hidden="true" className="m-skeleton-bubble" />
    <div aria-hidden="true" className="m-skeleton-reply">
      <span className="is-short" />
      <span />
      <span />
      <span />
      <span className="is-middle" />
    </div>
  </div>
)
