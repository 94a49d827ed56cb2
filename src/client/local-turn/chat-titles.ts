import type { MessageImage } from '@/foundation/records/chat-records'
import { notBuilt } from '../not-built'

export interface ChatTitleMembers {
  _ensureLlmSession(sessionId: string): Promise<string | undefined>
  _buildLlmMetadata(
    sessionId: string,
    streamId?: string,
    messageId?: string,
  ): Promise<Record<string, string>>
  _syncLlmSessionTitle(sessionId: string, title: string): void
  _generateSessionTitleInBackground(sessionId: string, text: string, images: MessageImage[]): void
  _runSessionTitleGeneration(sessionId: string, text: string): Promise<void>
}

export function chatTitleMembers(): ChatTitleMembers {
  return notBuilt<ChatTitleMembers>(
    '_ensureLlmSession',
    '_buildLlmMetadata',
    '_syncLlmSessionTitle',
    '_generateSessionTitleInBackground',
    '_runSessionTitleGeneration',
  )
}
