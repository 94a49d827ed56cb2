import { memo, type ReactNode } from 'react'
import { replyBodyText } from '@/engine/reply/thinking-text'
import { AvatarMarkById } from '@/orbels/faces/avatar/OrbelAvatarMark'
import { MessageBody } from '@/talk/message/MessageBody'
import { MessageFooter } from '@/talk/message/MessageFooter'
import '@/talk/message/message.css'
import { ToolExecutionBlock } from '@/talk/tools/ToolExecutionBlock'
import { COMPUTER_TEXTS } from '../computer-texts'
import { ArtifactFold } from '../files/ArtifactFold'
import { useSentImages } from '../files/use-sent-images'
import type { HarnessMirrorItem } from '../files/workspace-mirror'
import type { HarnessMessage, HarnessModel, HarnessOrbel } from '../link/harness-records'
import { isModel } from '../sending/composer-state'
import { isHarnessErrorCode } from '../session/failure-texts'

interface ComputerMessageProps {
  message: HarnessMessage
  models: HarnessModel[]
  /** The files that came of it. */
  artifacts?: HarnessMirrorItem[]
  isStreaming: boolean
  showProcess: boolean
  showThinking: boolean
  /** In place of the tools at work, which the session hides. */
  processingOnly: boolean
  speaker?: HarnessOrbel
  showSpeakerName: boolean
  userAvatar: ReactNode
  onOpenArtifact: (item: HarnessMirrorItem) => void
  /** Absent where the message can't be written anew. */
  onEdit?: (message: HarnessMessage) => void
  onStop: () => void
}

/** One message of a session on the computer. Its properties keep their identity while another is written. */
export const ComputerMessage = memo(function ComputerMessage(props: ComputerMessageProps) {
  const { message, artifacts, isStreaming, speaker, onEdit, onStop } = props
  const { role, content, toolExecutions = [] } = message
  const isUser = role === 'user'
  const images = useSentImages(message.images)
  const body = isUser ? content : replyBodyText(content)
  const isCode = isHarnessErrorCode(body)
  // Where the reasoning is hidden, a reply that was stopped amid it has nothing else.
  const shownText = props.showThinking ? content : body
  const isEmpty = !isUser && !isStreaming && !images && (isCode || !shownText.trim())
  return (
    <article
      className={`m-message is-${role}${isStreaming ? ' is-streaming' : ''}`}
      data-message-id={message.id}
    >
      <div className="m-message-avatar">
        {isUser ? props.userAvatar : <Speaker speaker={speaker} />}
      </div>
      <div className="m-message-content">
        {isEmpty && <p>…</p>}
        <MessageBody
          msg={{ role, content: isCode ? '' : content, images }}
          isStreaming={isStreaming}
          isPreparing={false}
          showThinking={props.showThinking}
          processingOnly={props.processingOnly}
          formatsGrowing
        />
        {props.showProcess && <ToolExecutionBlock executions={toolExecutions} showsErrors />}
        {artifacts && <ArtifactFold items={artifacts} onOpen={props.onOpenArtifact} />}
        <MessageFooter
          origin={originOf(props)}
          time={message.finishTime ?? message.createdAt}
          text={isCode || !body ? content : body}
          stopLabel={COMPUTER_TEXTS.stop}
          onStop={isStreaming ? onStop : undefined}
          onEdit={isUser && onEdit ? () => onEdit(message) : undefined}
        />
      </div>
    </article>
  )
})

const Speaker = ({ speaker }: { speaker?: HarnessOrbel }) => (
  <span role="img" aria-label={speaker?.name ?? 'Orbel'} title={speaker?.name}>
    {speaker ? (
      <AvatarMarkById avatarId={speaker.avatarId} size={28} />
    ) : (
      <span className="m-letter-mark">O</span>
    )}
  </span>
)

/** Who wrote it, by what model and for how much. */
function originOf({ message, models, speaker, showSpeakerName }: ComputerMessageProps) {
  const { role, modelId, consumedCredits } = message
  const isReply = role === 'assistant'
  const model = modelId && (models.find(isModel(modelId))?.name ?? modelId.replace(/^online:/, ''))
  return [
    isReply && showSpeakerName && speaker?.name,
    isReply && model,
    consumedCredits !== undefined && `credits ${consumedCredits.toFixed(2)}`,
  ]
}
