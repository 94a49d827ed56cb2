import type { CloudJob } from '@/api/chat/cloud-chat-records'
import type { ChatMessage, SessionChatPrefs, TurnArtifact } from '@/foundation/records/chat-records'

export interface StoredMessage extends ChatMessage {
  ordinal: number
  updatedAt: string
  /** The chat's revision when this message last changed. */
  revision: number
}

/** Work of the agent that goes on after its reply. */
export interface BackgroundTask extends CloudJob {
  instructions: string
  /** What it has done and said, and what the user said to it. Kept as long as it may go on from there. */
  steps?: string[]
  /** For one that a reminder started: what the user is told should it fail. */
  reminder?: string
}

/** A cloud chat as the server keeps it. */
export interface Chat extends SessionChatPrefs {
  id: string
  accountId: string
  title: string
  status: 'active' | 'archived'
  createdAt: string
  updatedAt: string
  /** Goes up with every change of the transcript. */
  revision: number
  nextOrdinal: number
  lastReadOrdinal: number
  modelId: string
  /** False: the user may not choose the model. */
  modelSelection: boolean
  orbelId?: string
  /** Reached by its id only, such as the chat of a connector's channel. */
  unlisted?: true
  /** The messenger or board through which an orbel holds this chat, such as `wechat`. */
  lane?: string
  messages: StoredMessage[]
  /** Others have begun it, and its user has written some of that anew: its messages tell it no more. */
  isRewrittenFork?: true
  removed: { id: string; revision: number }[]
  /** Messages written while a reply ran; each gets a reply of its own afterwards. */
  unanswered: string[]
  files: TurnArtifact[]
  tasks?: BackgroundTask[]
  /** By the id of each question whether the agent may change a note: the path of that note. */
  noteQuestions?: Record<string, string>
  /** The hashes of notes, each as it was when it held only what the agent has written here. */
  ownTexts?: string[]
}

export const chatRef = (chat: Pick<Chat, 'id'>) => `orbel://private/v1/chat/${chat.id}`
