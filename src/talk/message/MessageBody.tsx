import { useEffect, useState } from 'react'
import { splitThinking } from '@/engine/reply/thinking-text'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { PlainText } from '@/foundation/markdown/PlainText'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { ToolImageGallery } from '../images/ChatImageThumb'
import { ChatMarkdown } from '../markdown/ChatMarkdown'
import type { MessageActions } from './message-actions'
import { ThinkingBox } from './ThinkingBox'

interface MessageBodyProps {
  msg: Pick<ChatMessage, 'role' | 'content' | 'images'>
  isStreaming: boolean
  isPreparing: boolean
  showThinking: boolean
  /** In place of the tools at work, which the chat hides. */
  processingOnly: boolean
  /** Format a reply while it is written, and not only once it is complete. */
  formatsGrowing?: boolean
  /** What links lead to; without it they lead nowhere. */
  actions?: Pick<MessageActions, 'openArtifact' | 'openWikilink'>
}

export const MessageBody = (props: MessageBodyProps) =>
  props.msg.role === 'user' ? <UserBody {...props} /> : <ReplyBody {...props} />

function UserBody({ msg, actions }: MessageBodyProps) {
  return (
    <>
      {msg.images && <ToolImageGallery images={msg.images} />}
      {msg.content.trim() && (
        <div className="m-message-bubble">
          <ChatMarkdown content={msg.content} onWikilinkClick={actions?.openWikilink} />
        </div>
      )}
    </>
  )
}

function ReplyBody({
  msg,
  isStreaming,
  isPreparing,
  showThinking,
  processingOnly,
  formatsGrowing,
  actions,
}: MessageBodyProps) {
  const { t } = useI18n()
  const [wasStreaming] = useState(isStreaming)
  const { thinking, partial, body } = splitThinking(msg.content, { isGrowing: isStreaming })
  const showsThinking = showThinking && Boolean(thinking || partial)
  const waitsFor = processingOnly
    ? t('mobile.chat.processing')
    : isPreparing
      ? t('mobile.chat.preparing')
      : ''

  return (
    <>
      {showsThinking && (
        <ThinkingBox thinking={thinking} partial={partial} isStreaming={isStreaming && !body} />
      )}
      {body && formatsGrowing && <LiveMarkdown text={body} isGrowing={isStreaming} />}
      {body && !formatsGrowing && isStreaming && (
        <div className="m-message-growing">
          <PlainText text={body} />
        </div>
      )}
      {body && !formatsGrowing && !isStreaming && (
        <ChatMarkdown
          content={body}
          isRead={wasStreaming}
          onWikilinkClick={actions?.openWikilink}
          onOpenArtifact={
            actions && (({ path, content }) => actions.openArtifact(path, false, content))
          }
        />
      )}
      {!body && isStreaming && !(showsThinking && partial) && (
        <p className="m-message-waiting m-beside-face" role="status">
          {waitsFor || <span className="sr-only">{t('orbels.typing')}</span>}
          <span className="m-typing-dots" />
        </p>
      )}
    </>
  )
}

const LiveMarkdown = ({ text, isGrowing }: { text: string; isGrowing: boolean }) => (
  <div className={isGrowing ? 'm-message-growing' : undefined}>
    <ChatMarkdown content={useInSteps(text, isGrowing)} isGrowing={isGrowing} />
  </div>
)

/** Formatting costs more than a word that arrives is worth; so often, it still seems to flow. */
const STEP_MS = 80

function useInSteps(text: string, isGrowing: boolean): string {
  const [shown, setShown] = useState(text)
  const latest = useLatest(text)
  useEffect(() => {
    if (!isGrowing) return
    const timer = setInterval(() => setShown(latest.current), STEP_MS)
    return () => clearInterval(timer)
  }, [isGrowing, latest])
  return isGrowing ? shown : text
}
