import type { KnownOrbels } from '@/client/orbels/orbel-roster'
import type { Composer } from '@/talk/composer/use-composer'
import type { ChatHome } from '../home/use-chat-home'
import type { SidePanel } from '../panel/use-side-panel'
import type { FailedSends } from '../sending/use-failed-sends'
import type { MessageEditing } from '../sending/use-message-edit'
import type { SendMessage } from '../sending/use-send-message'
import type { ChatScreenCore } from '../state/chat-screen-core'
import type { LocalChatScreenProps } from '../state/local-chat-screen-props'
import type { ChatErrors } from '../turns/chat-error-notice'
import type { ReplyControl } from '../turns/use-reply-control'

/**
 * What the home, the conversation and the side panel show and call: one part per hook of the
 * screen. It changes when the user moves or writes, never with the text that streams in; what
 * changes all the time is read from `core.store` by whoever shows it.
 */
export interface ChatScreen {
  core: ChatScreenCore
  /** As of this render. */
  shell: LocalChatScreenProps
  composer: Composer
  errors: ChatErrors
  orbels: KnownOrbels
  home: ChatHome
  /** Loads a chat again that could not be reached. */
  retryLoad: () => void
  loadOlderPage: () => Promise<void>
  sendMessage: SendMessage
  editing: MessageEditing
  reply: ReplyControl
  failedSends: FailedSends
  panel: SidePanel
}
