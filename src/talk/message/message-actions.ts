/*
 * Sets out, in types alone, the callbacks that a message row is given. Those that answer an
 * interaction of a message return what the matching client method returns, so the row can follow
 * the outcome; the others return nothing.
 */
import type { SecretImportTrust } from '@/api/secrets/secret-records'
import type { MobileClient } from '@/client/mobile-client'
import type {
  ArtifactMirrorItem,
  AskUserAnswer,
  ChatInteraction,
  ChatMessage,
} from '@/foundation/records/chat-records'

/**
 * The return type of a client method, looked up by its name. Parameters typed `never[]` let a
 * function with any parameters match, and a member that is no function gives `never`. The
 * callbacks below thus follow the client when its answers change.
 */
type AnswerTo<Member extends keyof MobileClient> = MobileClient[Member] extends (
  ...args: never[]
) => infer Answer
  ? Answer
  : never

/** What a message row can ask of the screen. The object stays the same for the screen's life. */
export interface MessageActions {
  /** With content, shows that instead of reading the file. */
  openArtifact: (path: string, isVault: boolean, content?: string) => void
  openWorkspaceItem: (item: ArtifactMirrorItem) => void
  openWikilink: (target: string) => void
  openFile: (path: string, isVault: boolean) => void
  stopChat: () => void
  startEdit: (message: ChatMessage) => void
  showChatPanel: () => void
  /**
   * The response holds either answers or a cancellation, so a cancelled question needs no empty
   * list of answers.
   */
  respondInteraction: (
    message: ChatMessage,
    interaction: ChatInteraction,
    response: { answers: AskUserAnswer[] } | { cancelled: true },
  ) => AnswerTo<'respondToChatInteraction'>
  saveSecret: (
    message: ChatMessage,
    interaction: ChatInteraction,
    value: string,
  ) => AnswerTo<'saveSecretRequest'>
  confirmSecretImport: (
    message: ChatMessage,
    interaction: ChatInteraction,
    trust: SecretImportTrust,
  ) => AnswerTo<'confirmSecretImport'>
  react: (message: ChatMessage, emoji: string, on: boolean) => void
  quote: (message: ChatMessage) => void
  jumpToMessage: (messageId: string) => void
  resendFailed: (message: ChatMessage) => void
  deleteFailed: (message: ChatMessage) => void
}
