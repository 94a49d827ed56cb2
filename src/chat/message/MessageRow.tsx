import { memo, type ReactNode } from 'react'
import type { ModelEntry } from '@/foundation/models/model-entries'
import type { ArtifactMirrorItem, ChatMessage } from '@/foundation/records/chat-records'
import type { MessageActions } from '../screen/message-actions'
import './message.css'
import { MessageBody } from './MessageBody'
import { MessageFooter } from './MessageFooter'
import { ToolExecutionBlock } from './ToolExecutionBlock'

export interface MessageRowProps {
  msg: ChatMessage
  isStreamingMsg: boolean
  isPreparing: boolean
  /** The files of a reply are listed once it is complete. */
  hideTurnArtifacts: boolean
  showProcess: boolean
  showThinking: boolean
  processingOnly: boolean
  isCloudSession: boolean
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
  /** Given when the reply may have changed memory cards. */
  memoryCardSessionId?: string
  latestUserReplyAt?: number
}

/**
 * One message. It is drawn again only when a property changes, so all of them must keep their
 * identity while another message is being written.
 */
export const MessageRow = memo(function MessageRow(props: MessageRowProps) {
  const { msg, isStreamingMsg, actions } = props
  const isUser = msg.role === 'user'
  return (
    <article
      className={`m-message is-${msg.role}${isStreamingMsg ? ' is-streaming' : ''}`}
      data-message-id={msg.id}
    >
      <div className="m-message-avatar">{isUser ? props.userAvatar : props.assistantAvatar}</div>
      <div className="m-message-content">
        <MessageBody
          msg={msg}
          isStreaming={isStreamingMsg}
          isPreparing={props.isPreparing}
          showThinking={props.showThinking}
          processingOnly={props.processingOnly}
          actions={actions}
        />
        {props.showProcess && msg.toolExecutions && (
          <ToolExecutionBlock executions={msg.toolExecutions} onOpenFile={actions.openFile} />
        )}
        <MessageFooter
          msg={msg}
          isStreaming={isStreamingMsg}
          freeChatEnabled={props.freeChatEnabled}
          canEdit={props.canEdit}
          models={props.models}
          actions={actions}
        />
      </div>
    </article>
  )
})
