import type { ModelMessage } from '@/foundation/models/model-messages'
import type { ChatMessage, MessageImage } from '@/foundation/records/chat-records'
import type { ChatSettings } from '@/foundation/records/client-settings'
import type { HarnessEvent } from './diagnostic-events'

interface SentHistory {
  streamId: string
  /** The message that the turn answers. */
  messageId?: string
  modelId: string
  inputImages?: readonly MessageImage[]
  replayed: readonly ChatMessage[]
  /** The same as the model gets them. */
  messages: readonly ModelMessage[]
}

/** What became of a chat's images on their way to the model; nothing for a chat without any. */
export function describeSentImages(
  { streamId, messageId, modelId, inputImages = [], replayed, messages }: SentHistory,
  { imageReplayStrategy, imageReplayWindowTurns }: ChatSettings,
): HarnessEvent | undefined {
  const storedImageCount = replayed.flatMap((message) => message.images ?? []).length
  if (inputImages.length + storedImageCount === 0) return undefined
  const apiImageCount = messages
    .flatMap(({ content }) => (typeof content === 'string' ? [] : content))
    .filter((part) => part.type === 'image_url').length
  return {
    event: 'chat-prepared',
    phase: 'send',
    modelId,
    messageId,
    summary:
      `Chat request prepared (${storedImageCount} stored image(s) → ` +
      `${apiImageCount} API image part(s))`,
    debugContent: JSON.stringify({
      streamId,
      messageId,
      modelId,
      imageReplayStrategy,
      imageReplayWindowTurns,
      inputImageCount: inputImages.length,
      storedImageCount,
      apiImageCount,
    }),
  }
}
