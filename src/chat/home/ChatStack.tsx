/*
 * Stacks the conversation on the home, or sets the two side by side when the shell has a place
 * beside. The home stays mounted in both cases, so its state outlives a visit to a chat; the
 * conversation is mounted only while inChat is true. Without one, a split screen shows a greeting
 * in its place.
 */
import type { ReactNode } from 'react'
import { useLatest } from '@/foundation/async/use-latest'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useStore } from '@/foundation/state/store'
import { IconChatBubble, IconPlus } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { OrbelCreatorDialog } from '@/orbels/creator/OrbelCreatorDialog'
import type { ChatScreen } from '../screen/chat-screen'
import { ChatHomePage } from './ChatHomePage'
import { SlidingLayer } from './SlidingLayer'
import '@/talk/chat-list/chat-list.css'
import './home.css'

/** The chat home, and above it the conversation while one is open; side by side where they fit. */
export function ChatStack({ screen, children }: { screen: ChatScreen; children: ReactNode }) {
  const { beside, stackInstant } = screen.shell
  const split = beside !== null
  const { orbelCreator, startNewChat } = screen.home
  const inChat = useStore(screen.core.store, (state) => state.inChat)
  // In a split screen both halves stay usable; otherwise the home below is made inert, so that
  // neither focus nor taps reach it.
  const isCovered = inChat && !split
  // A ref and not a plain value, because SlidingLayer reads it again after its removal, when no
  // new props reach it.
  const slides = useLatest(!split && !stackInstant)

  // False entries drop out before the join: split alone gives 'm-chat-stack is-split'.
  const states = [split && 'is-split', isCovered && 'is-covered', stackInstant && 'is-instant']
  return (
    <div className={['m-chat-stack', ...states].filter(Boolean).join(' ')}>
      <div className="m-chat-base" inert={isCovered} hidden={split && beside.side !== 'left'}>
        <ChatHomePage screen={screen} />
      </div>
      {inChat && <SlidingLayer slides={slides}>{children}</SlidingLayer>}
      {split && !inChat && <NoConversation onNewChat={startNewChat} />}
      {orbelCreator.isOpen && <OrbelCreatorDialog onClose={orbelCreator.close} />}
    </div>
  )
}

function NoConversation({ onNewChat }: { onNewChat: () => void }) {
  const { t } = useI18n()
  return (
    <div className="m-chat-layer">
      <Placeholder
        icon={<IconChatBubble size={24} />}
        title={t('chat.empty_greeting')}
        action={
          <button type="button" className="m-button is-primary" onClick={onNewChat}>
            <IconPlus />
            {t('chat.new')}
          </button>
        }
      />
    </div>
  )
}
