import type { ReactNode } from 'react'
import { replyBodyText } from '@/engine/reply/thinking-text'
import { useCopying } from '@/foundation/async/use-copying'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import type { Translate } from '@/foundation/i18n/translate'
import { modelLabel } from '@/foundation/models/model-choice'
import type { ModelEntry } from '@/foundation/models/model-entries'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { IconCheck, IconCopy, IconPencil } from '@/foundation/widgets/icons'
import { useCalmList } from '../message-list/fast-scroll'
import type { MessageActions } from './message-actions'
import { QuoteIcon } from './QuoteIcon'
import { ReactionPicker } from './Reactions'

interface MessageFooterProps {
  /** Who or what wrote it and for how much, as far as that is known. */
  origin: (string | false | undefined)[]
  time: string | number | undefined
  /** What is copied. */
  text: string
  stopLabel: string
  /** Given while it is being written. */
  onStop?: () => void
  /** Given where it can be written anew. */
  onEdit?: () => void
  /** More that can be done with it. */
  children?: ReactNode
}

/** When a message was written, by what and for how much, and what can be done with it. */
export function MessageFooter({
  origin,
  time,
  text,
  stopLabel,
  onStop,
  onEdit,
  children,
}: MessageFooterProps) {
  const { t } = useI18n()
  if (!useCalmList()) return <footer className="m-message-footer" />
  return (
    <footer className="m-message-footer">
      <span className="m-message-facts">
        <MessageFooterLine origin={origin} time={time} />
      </span>
      {onStop && (
        <MessageAction label={stopLabel} onPress={onStop}>
          <span className="m-stop-mark" />
        </MessageAction>
      )}
      <CopyAction text={text} />
      {children}
      {onEdit && (
        <MessageAction label={t('chat.message.edit_regenerate')} onPress={onEdit}>
          <IconPencil />
        </MessageAction>
      )}
    </footer>
  )
}

interface ChatMessageFooterProps {
  msg: ChatMessage
  isStreaming: boolean
  freeChatEnabled: boolean
  canEdit: boolean
  canReact: boolean
  models: ModelEntry[]
  actions: MessageActions
}

/** That of a chat with an orbel or a local agent. */
export function ChatMessageFooter({
  msg,
  isStreaming,
  freeChatEnabled,
  canEdit,
  canReact,
  models,
  actions,
}: ChatMessageFooterProps) {
  const { t } = useI18n()
  const isUser = msg.role === 'user'
  return (
    <MessageFooter
      origin={isUser ? [] : [modelName(msg, models), creditsText(msg, t)]}
      time={isUser ? msg.createdAt : (msg.finishTime ?? msg.createdAt)}
      text={(!isUser && replyBodyText(msg.content)) || msg.content}
      stopLabel={t('chat.free_chat_stop')}
      onStop={isStreaming && freeChatEnabled ? actions.stopChat : undefined}
      onEdit={isUser && canEdit ? () => actions.startEdit(msg) : undefined}
    >
      {canReact && !isStreaming && (
        <>
          <MessageAction label={t('chat.quote.action')} onPress={() => actions.quote(msg)}>
            <QuoteIcon />
          </MessageAction>
          <ReactionPicker
            className="m-message-action"
            iconSize={16}
            onPick={(emoji) => actions.react(msg, emoji, true)}
          />
        </>
      )}
    </MessageFooter>
  )
}

/** Says with a sign that the text is copied. */
function CopyAction({ text }: { text: string }) {
  const { t } = useI18n()
  const { isCopied, copy } = useCopying(text)
  return (
    <MessageAction label={t('chat.message.copy')} onPress={() => void copy()}>
      {isCopied ? <IconCheck /> : <IconCopy />}
    </MessageAction>
  )
}

function MessageAction({
  label,
  onPress,
  children,
}: {
  label: string
  onPress: () => void
  children: ReactNode
}) {
  return (
    <button
      type="button"
      className="m-message-action"
      aria-label={label}
      title={label}
      onClick={onPress}
    >
      {children}
    </button>
  )
}

function MessageFooterLine({ origin, time }: Pick<MessageFooterProps, 'origin' | 'time'>) {
  const { smart } = useTimeFormat()
  const facts = origin.filter(Boolean)
  const shownTime = time ? smart(time) : ''
  return (
    <>
      {facts.map((fact, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an orbel may be called like its model
        <span key={at} className="m-message-origin">
          {at > 0 ? ` · ${fact}` : fact}
        </span>
      ))}
      {facts.length > 0 && shownTime ? ` · ${shownTime}` : shownTime}
    </>
  )
}

function modelName({ modelId }: ChatMessage, models: ModelEntry[]): string | undefined {
  if (!modelId) return undefined
  const listed = models.find(({ name }) => name === modelId || name === `online:${modelId}`)
  return modelLabel(listed?.name ?? modelId)
}

const creditsText = ({ consumedCredits }: ChatMessage, t: Translate) =>
  consumedCredits === undefined ? '' : t('chat.consumed_credits', { n: consumedCredits.toFixed(2) })
