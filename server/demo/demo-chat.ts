import type {
  AskUserAnswer,
  AskUserQuestion,
  MessageReaction,
  ToolExecution,
} from '@/foundation/records/chat-records'

export interface DemoMessage {
  role: 'user' | 'assistant'
  content: string
  tools?: Omit<ToolExecution, 'id' | 'status'>[]
  /** Questions that the user has answered. */
  asked?: { questions: AskUserQuestion[]; answers: AskUserAnswer[] }
  /** A picture that the user attached. */
  drawing?: { fileName: string; svg: string }
  reaction?: MessageReaction['emoji']
}

/** A conversation that a new demo account begins with. */
export interface DemoChat {
  title: string
  hoursAgo: number
  messages: DemoMessage[]
  /** Delivered by the agent: workspace path and text. */
  files?: Record<string, string>
  isUnread?: boolean
}
