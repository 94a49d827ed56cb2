import type { ReactNode } from 'react'
import { useStore } from '@/foundation/store'
import type { ChatScreen } from '../screen/chat-screen'
import { ChatHomePage } from './ChatHomePage'
import './home.css'

/** The chat home, and above it the conversation while one is open. */
export function ChatStack({ screen, children }: { screen: ChatScreen; children: ReactNode }) {
  const inChat = useStore(screen.core.store, (state) => state.inChat)
  return (
    <div className="m-chat-stack">
      <ChatHomePage screen={screen} />
      {inChat && <div className="m-chat-overlay">{children}</div>}
    </div>
  )
}
