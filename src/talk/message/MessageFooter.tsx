import type { ReactNode } from 'react'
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
  msg: ChatMessage
  isStreaming: boolean
  freeChatEnabled: boolean
  canEdit: boolean
  canReact: boolean
  models: ModelEntry[]
  actions: MessageActions
}

/** When a message was written, by what and for how much, and what can be done with it. */
export function MessageFooter({
  msg,
  isStreaming,
  freeChatEnabled,
  canEdit,
  canReact,
  models,
  actions,
}: MessageFooterProps) {
  const { t } = useI18n()
  const isUser = msg.role === 'user'
  if (!useCalmList()) return <footer className="m-message-footer" />
  return (
    <footer className="m-message-footer">
      <span className="m-message-facts">
        <MessageFooterLine msg={msg} models={models} />
      </span>
      {isStreaming && freeChatEnabled && (
        <MessageAction label={t('chat.free_chat_stop')} onPress={actions.stopChat}>
          <span className="m-stop-mark" />
        </MessageAction>
      )}
      <CopyAction text={msg.content} />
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
      {isUser && canEdit && (
        <MessageAction
          label={t('chat.message.edit_regenerate')}
          onPress={() => actions.startEdit(msg)}
        >
          <IconPencil />
        </MessageAction>
      )}
    </footer>
  )
}

/** Says with a sign that the text is copied. */
export function CopyAction({ text }: { text: string }) {
  const { t } = useI18n()
  const { isCopied, copy } = useCopying(text)
  return (
    <MessageAction label={t('chat.message.copy')} onPress={() => void copy()}>
      {isCopied ? <IconCheck /> : <IconCopy />}
    </MessageAction>
  )
}

export function MessageAction({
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

function MessageFooterLine({ msg, models }: Pick<MessageFooterProps, 'msg' | 'models'>) {
  const { t } = useI18n()
  const { smart } = useTimeFormat()
  if (msg.role === 'user') return msg.createdAt && smart(msg.createdAt)
  const origin = [modelName(msg, models), creditsText(msg, t)].filter(Boolean).join(' · ')
  const time = smart(msg.finishTime ?? msg.createdAt)
  return (
    <>
      {origin && <span className="m-message-origin">{origin}</span>}
      {origin && time ? ` · ${time}` : time}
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
