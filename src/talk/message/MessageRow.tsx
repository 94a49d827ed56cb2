import { memo, type ReactNode, useEffect, useState } from 'react'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { ModelEntry } from '@/foundation/models/model-entries'
import type {
  ArtifactMirrorItem,
  ChatMessage,
  ToolExecution,
} from '@/foundation/records/chat-records'
import { TurnMemoryUndoChip } from '@/orbels/memory-cards/TurnMemoryUndoChip'
import { DeliveryPendingProvider } from '../delivery/DeliveryContext'
import { MessageInteractions } from '../interactions/MessageInteractions'
import { useCalmList } from '../message-list/fast-scroll'
import type { MessageActions } from './message-actions'
import './message.css'
import { TurnFiles } from '../files/TurnFiles'
import { ToolExecutionBlock } from '../tools/ToolExecutionBlock'
import { CloudVaultNotice, changedVaultPaths } from './CloudVaultNotice'
import { MessageBody } from './MessageBody'
import { ChatMessageFooter } from './MessageFooter'
import { QuoteIcon } from './QuoteIcon'
import { ReactionChips } from './Reactions'

export interface MessageRowProps {
  msg: ChatMessage
  isStreamingMsg: boolean
  /** Also for the earlier messages of a reply that comes in several. */
  isTurnRunning: boolean
  isPreparing: boolean
  /** The files of a reply are listed once it is complete. */
  hideTurnArtifacts: boolean
  showProcess: boolean
  showThinking: boolean
  processingOnly: boolean
  isCloudSession: boolean
  /** The chat, if its agent is an orbel that remembers the user. */
  memoryCardSessionId?: string
  /** The files in the cloud workspace that came with this message. */
  cloudArts: ArtifactMirrorItem[]
  freeChatEnabled: boolean
  canEdit: boolean
  userAvatar: ReactNode
  assistantAvatar: ReactNode
  models: ModelEntry[]
  actions: MessageActions
  reactable?: boolean
  quoteLabel?: string
  quoteTargetId?: string
  /** The beginning of the message that a reply answers, where its place doesn't tell which. */
  answeredText?: string
  answeredId?: string
  latestUserReplyAt?: number
}

/**
 * One message. It is drawn again only when a property changes, so all of them must keep their
 * identity while another message is being written.
 */
export const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  const { msg, isStreamingMsg, isCloudSession, reactable = false, actions } = props
  const isUser = msg.role === 'user'
  const isFinishedReply = !isUser && !isStreamingMsg
  const { toolExecutions = [] } = msg
  return (
    <article
      className={`m-message is-${msg.role}${isStreamingMsg ? ' is-streaming' : ''}`}
      data-message-id={msg.id}
    >
      <Face>{isUser ? props.userAvatar : props.assistantAvatar}</Face>
      <div className="m-message-content">
        {props.quoteLabel && (
          <QuoteHint
            label={props.quoteLabel}
            targetId={props.quoteTargetId}
            onJump={actions.jumpToMessage}
          />
        )}
        {props.answeredText && (
          <ReplyLink
            text={props.answeredText}
            targetId={props.answeredId}
            onJump={actions.jumpToMessage}
          />
        )}
        <DeliveryPendingProvider pending={props.isTurnRunning}>
          <MessageBody
            msg={msg}
            isStreaming={isStreamingMsg}
            isPreparing={props.isPreparing}
            showThinking={props.showThinking}
            processingOnly={props.processingOnly}
            actions={actions}
          />
        </DeliveryPendingProvider>
        {props.showProcess && (
          <ToolExecutionBlock executions={toolExecutions} onOpenFile={actions.openFile} />
        )}
        {isFinishedReply && isCloudSession && <VaultWritesNotice executions={toolExecutions} />}
        {isFinishedReply && props.memoryCardSessionId && toolExecutions.some(changedMemory) && (
          <TurnMemoryUndoChip sessionId={props.memoryCardSessionId} messageId={msg.id} />
        )}
        {!isUser && msg.interactions && (
          <MessageInteractions
            interactions={msg.interactions}
            latestUserReplyAt={props.latestUserReplyAt}
            onRespond={(...answer) => actions.respondInteraction(msg, ...answer)}
            onSaveSecret={(...secret) => actions.saveSecret(msg, ...secret)}
            onConfirmSecretImport={
              isCloudSession
                ? (...consent) => actions.confirmSecretImport(msg, ...consent)
                : undefined
            }
          />
        )}
        {!isUser && !props.hideTurnArtifacts && (
          <TurnFiles
            msg={msg}
            isCloudSession={isCloudSession}
            cloudArts={props.cloudArts}
            actions={actions}
          />
        )}
        {isCloudSession && (
          <ReactionChips
            reactions={msg.reactions}
            onToggle={reactable ? (emoji, on) => actions.react(msg, emoji, on) : undefined}
          />
        )}
        {isUser && (
          <MessageSendStatus
            status={msg.clientDelivery}
            onResend={() => actions.resendFailed(msg)}
            onDelete={() => actions.deleteFailed(msg)}
          />
        )}
        <ChatMessageFooter
          msg={msg}
          isStreaming={isStreamingMsg}
          freeChatEnabled={props.freeChatEnabled}
          canEdit={props.canEdit && !msg.clientDelivery}
          canReact={reactable && !msg.clientDelivery}
          models={props.models}
          actions={actions}
        />
      </div>
    </article>
  )
})

function Face({ children }: { children: ReactNode }) {
  return <div className="m-message-avatar">{useCalmList() && children}</div>
}

const changedMemory = ({ toolName, status }: ToolExecution) =>
  toolName === 'memory.card.edit' && status === 'success'

interface QuoteHintProps {
  label: string
  targetId?: string
  onJump: (messageId: string) => void
}

/** Names the message that this one answers. */
const QuoteHint = ({ label, targetId, onJump }: QuoteHintProps) => (
  <button
    type="button"
    className="m-quote-hint"
    disabled={!targetId}
    onClick={() => targetId && onJump(targetId)}
  >
    <QuoteIcon size={13} />
    <span>{label}</span>
  </button>
)

interface ReplyLinkProps {
  text: string
  targetId?: string
  onJump: (messageId: string) => void
}

/** Leads from a reply to the message that it answers. */
function ReplyLink({ text, targetId, onJump }: ReplyLinkProps) {
  const { t } = useI18n()
  return (
    <button
      type="button"
      className="m-quote-hint m-reply-link m-beside-face"
      aria-label={targetId && t('chat.quote.reply_to', { text })}
      disabled={!targetId}
      onClick={() => targetId && onJump(targetId)}
    >
      <span>{text}</span>
    </button>
  )
}

function VaultWritesNotice({ executions }: { executions: ToolExecution[] }) {
  const paths = changedVaultPaths(executions)
  return paths.length > 0 && <CloudVaultNotice paths={paths} />
}

/** Most messages are taken sooner; only a slow one shows that it is on its way. */
const SLOW_MS = 600

interface MessageSendStatusProps {
  status?: 'sending' | 'failed'
  onResend?: () => void
  onDelete?: () => void
}

/** Whether a message of the user has reached the server. */
function MessageSendStatus({ status, onResend, onDelete }: MessageSendStatusProps) {
  const { t } = useI18n()
  if (status === 'sending') return <SlowSending />
  if (status !== 'failed') return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: no fields to group, but a state and what to do
    <div className="m-send-failed" role="group" aria-label={t('chat.send_failed')}>
      <span className="m-send-failed-mark" aria-hidden="true">
        !
      </span>
      <span>{t('chat.send_failed')}</span>
      <button type="button" disabled={!onResend} onClick={onResend}>
        {t('chat.resend')}
      </button>
      <button type="button" disabled={!onDelete} onClick={onDelete}>
        {t('chat.action.delete')}
      </button>
    </div>
  )
}

function SlowSending() {
  const [isSlow, setIsSlow] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setIsSlow(true), SLOW_MS)
    return () => clearTimeout(timer)
  }, [])
  return isSlow && <span className="m-sending" aria-hidden="true" />
}
