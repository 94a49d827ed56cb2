/*
 * Declares the members that free memory taken by chats, and gets them all from notBuilt; no memory
 * is released by the code here.
 */
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'

export type MemoryPressureReason =
  'trim' | 'unfocus' | 'module-switch' | 'background' | 'leave-chat' | 'boot' | 'manual'

import { notBuilt } from '../not-built'

export interface MemoryPressureMembers {
  releaseMemoryPressure(reason?: MemoryPressureReason): void
  _touchCloudTranscriptLru(sessionId: string): void
  _touchLocalTranscriptLru(sessionId: string): void
  _estimateTranscriptChars(session: ChatSession): number
  _slimMessagePayload(message: ChatMessage, chat: { cloudChat: boolean }): ChatMessage
}

export function memoryPressureMembers(): MemoryPressureMembers {
  // An interface is gone at run time, so the names are passed as strings too; a new member belongs
  // in both places.
  return notBuilt<MemoryPressureMembers>(
    'releaseMemoryPressure',
    '_touchCloudTranscriptLru',
    '_touchLocalTranscriptLru',
    '_estimateTranscriptChars',
    '_slimMessagePayload',
  )
}
