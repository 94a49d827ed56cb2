import type { ChatNotifySessionUpdate } from '@/api/chat/chat-notify-client'
import type { Unsubscribe } from '@/foundation/listeners'

export interface ReminderOpenRequest {
  homeSessionId: string
}

import { notBuilt } from '../not-built'

export interface ChatNotifyMembers {
  setFocusedCloudSessionId(sessionId: string | null): void
  onReminderOpen(listener: (request: ReminderOpenRequest) => void): Unsubscribe
  _openReminder(homeSessionId: string): void
  _onChatNotifySessionUpdated(update: ChatNotifySessionUpdate): void
  _onChatNotifyReady(): void
  _syncNotifiedCloudSession(sessionId: string): Promise<void>
  _scheduleChatNotifyRegistryRefresh(): void
}

export function chatNotifyMembers(): ChatNotifyMembers {
  return notBuilt<ChatNotifyMembers>(
    'setFocusedCloudSessionId',
    'onReminderOpen',
    '_openReminder',
    '_onChatNotifySessionUpdated',
    '_onChatNotifyReady',
    '_syncNotifiedCloudSession',
    '_scheduleChatNotifyRegistryRefresh',
  )
}
