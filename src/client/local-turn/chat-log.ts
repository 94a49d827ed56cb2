import {
  type AuditedReply,
  buildProtocolLeakEntries,
  type DiagnosticEntry,
} from '@/engine/diagnostics/entries'
import { DiagnosticLog } from '@/engine/diagnostics/log'
import type { ModelMessage } from '@/foundation/models/model-messages'
import type { ChatMessage, MessageImage } from '@/foundation/records/chat-records'
import type { ChatSettings } from '@/foundation/records/client-settings'
import type { ChatBook } from '../chats/chat-book'

export type HarnessEvent = Omit<DiagnosticEntry, 'timestamp' | 'sessionId' | 'level'> &
  Partial<Pick<DiagnosticEntry, 'level'>>

/** What is worth knowing when a local chat went wrong, in a log for each chat. */
export class ChatLog {
  private readonly log: DiagnosticLog
  private ready: Promise<void> | undefined

  constructor(
    environment: string,
    private readonly chats: ChatBook,
  ) {
    this.log = new DiagnosticLog(environment)
  }

  record(sessionId: string, event: HarnessEvent): Promise<void> {
    return this.append({ timestamp: new Date().toISOString(), sessionId, level: 'info', ...event })
  }

  /** Records it when the model wrote tool markup of its own into a reply. */
  async audit(reply: Omit<AuditedReply, 'knownToolExecutionIds'>): Promise<void> {
    const messages = this.chats.get(reply.sessionId)?.messages ?? []
    const knownToolExecutionIds = messages.flatMap(({ toolExecutions = [] }) =>
      toolExecutions.map((tool) => tool.id),
    )
    for (const entry of buildProtocolLeakEntries({ ...reply, knownToolExecutionIds })) {
      await this.append(entry)
    }
  }

  private async append(entry: DiagnosticEntry): Promise<void> {
    this.ready ??= this.log.initialise()
    await this.ready
    await this.log.append(`chats/${entry.sessionId}`, 'chat', entry)
  }
}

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
