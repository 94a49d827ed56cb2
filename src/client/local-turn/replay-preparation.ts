import type { ModelMessage } from '@/foundation/models/model-messages'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { notBuilt } from '../not-built'

export interface ReplayPreparationMembers {
  /** The history as the model gets it: images by the settings, older turns compacted. */
  _prepareReplayMessagesForApi(input: {
    session: ChatSession
    messages: ChatMessage[]
    modelId: string
    systemPrompt: string
    signal: AbortSignal
  }): Promise<ModelMessage[]>
}

export function replayPreparationMembers(): ReplayPreparationMembers {
  return notBuilt<ReplayPreparationMembers>('_prepareReplayMessagesForApi')
}
