import { findFreeChatReplyDebt } from '@/engine/free-chat/reply-debt'
import { withoutCutOffNotices } from '@/engine/reply/cut-off-notice'
import { canContinueReply, resetTurnOutcome } from '@/engine/reply/reply-continuation'
import { endRunningTools } from '@/engine/reply/tool-execution-list'
import { withoutOnlinePrefix } from '@/foundation/models/model-choice'
import { toOpenAiMessages } from '@/foundation/models/model-messages'
import { stampUserMessages } from '@/foundation/models/time-for-model'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { sessionWorkingDirectory } from '../chats/session-workspace-paths'
import { MISSING_CREDENTIALS } from '../model-call/model-request'
import type { LocalTurnToken } from '../turns/running-turns'
import type { SendChatOptions, SendChatRequest, SendChatResult } from '../turns/send-records'
import { describeSentImages } from './image-log'
import { LocalReply } from './local-reply'
import { buildSystemPrompt } from './local-turn-prompt'
import { addMessage, titleAfterFirstMessage } from './new-messages'
import { buildToolList } from './tool-list'
import type { TurnClient } from './turn-client'
import type { LocalTurn } from './turn-records'
import { refuseUnseenImages } from './unseen-images'

export interface LocalTurnSendMembers {
  /**
   * Takes every message; cloud chats go on to the server. Resolves when the turn has begun, whose
   * text and end the chat stream tells.
   */
  sendChat(request: SendChatRequest, options?: SendChatOptions): Promise<SendChatResult>
}

export function localTurnSendMembers(
  client: Pick<
    TurnClient,
    | 'authState'
    | 'ensureSessionWorkspace'
    | 'mcpClient'
    | '_appendHarnessEvent'
    | '_availableModels'
    | '_emitChatStream'
    | '_ensureFreeChatFlag'
    | '_enterLocalTurn'
    | '_generateSessionTitleInBackground'
    | '_hydrateSessions'
    | '_isFreeChatEnabled'
    | '_isLocalTurnOver'
    | '_leaveLocalTurn'
    | '_llmApiKey'
    | '_loadChatSettings'
    | '_persistSessions'
    | '_prepareReplayMessagesForApi'
    | '_requireSession'
    | '_runLocalTurn'
    | '_sendCloudChat'
    | '_toSessionDetail'
    | '_whenPersisted'
  >,
): LocalTurnSendMembers {
  function sendToCloud(request: SendChatRequest, options: SendChatOptions) {
    if (options.continueAssistantMessageId) {
      throw new Error('云端聊天暂不支持从断点续写当前回合，请发送新消息或等待服务端完成。')
    }
    if (options.repayReplyToIds?.length) throw new Error('云端聊天暂不支持畅聊还债。')
    return client._sendCloudChat(request, options)
  }

  function addUserMessage(session: ChatSession, request: SendChatRequest): string {
    const { content, images, modelId = 'auto' } = request
    const message = { role: 'user', content, ...(images?.length && { images }) } as const
    const { id } = addMessage(session, message)
    // The composer offers it again for the next message.
    session.modelId = modelId
    if (titleAfterFirstMessage(session) && client._loadChatSettings().generateTitles) {
      client._generateSessionTitleInBackground(session.id, content.trim(), images)
    }
    return id
  }

  /** The row that the turn writes; a new message comes before it. */
  function prepareReply(
    session: ChatSession,
    request: SendChatRequest,
    { continueAssistantMessageId, repayReplyToIds = [] }: SendChatOptions,
  ): ChatMessage {
    if (continueAssistantMessageId) {
      const reply = reopenReply(session, continueAssistantMessageId)
      client._persistSessions()
      return reply
    }
    client._ensureFreeChatFlag(session)
    const isRepayment = repayReplyToIds.length > 0
    const replyToMessageIds = isRepayment ? repayReplyToIds : [addUserMessage(session, request)]
    const isLinked = isRepayment || client._isFreeChatEnabled(session)
    const reply = {
      role: 'assistant',
      content: '',
      ...(isLinked && { replyToMessageIds }),
    } as const
    const row = addMessage(session, reply)
    client._persistSessions()
    return row
  }

  async function prepareTurn(
    token: LocalTurnToken,
    request: SendChatRequest,
    options: SendChatOptions,
  ): Promise<LocalTurn> {
    const { sessionId, streamId } = token
    const { content, images, modelId = 'auto', reasoningEffort } = request
    const { continueAssistantMessageId, repayReplyToIds = [] } = options
    const isRepayment = repayReplyToIds.length > 0
    const isNewMessage = !continueAssistantMessageId && !isRepayment
    if (isNewMessage && !content.trim() && !images?.length) {
      throw new Error('A message is required.')
    }
    refuseUnseenImages(client._availableModels, request)
    // Before anything is written: a refused message goes back to whoever sent it.
    if (!client.authState.litellmUrl || !client._llmApiKey()) throw new Error(MISSING_CREDENTIALS)
    await client.ensureSessionWorkspace(sessionId)
    if (client._isLocalTurnOver(token)) throw new Error('Cancelled')

    const session = client._requireSession(sessionId)
    const reply = prepareReply(session, request, options)
    const history = isRepayment ? historyUpTo(session.messages, repayReplyToIds) : session.messages
    const { signal } = token.abort
    const replayed = await client._prepareReplayMessagesForApi(sessionId, history, modelId, signal)
    const messages = toOpenAiMessages(stampUserMessages(replayed))
    const wireModelId = withoutOnlinePrefix(modelId)
    if (!continueAssistantMessageId) {
      const messageId = history.findLast((message) => message.role === 'user')?.id
      const about = { streamId, messageId, modelId: wireModelId, inputImages: images }
      const event = describeSentImages({ ...about, replayed, messages }, client._loadChatSettings())
      if (event) await client._appendHarnessEvent(sessionId, event)
    }

    const serverTools = client.mcpClient.getTools()
    const prompt = buildSystemPrompt(sessionWorkingDirectory(sessionId), serverTools)
    return {
      token,
      reply: new LocalReply(session, reply, client._emitChatStream),
      requestText: content,
      modelId,
      wireModelId,
      reasoningEffort,
      messages: [{ role: 'system', content: prompt }, ...messages],
      tools: buildToolList(serverTools),
    }
  }

  return {
    async sendChat(request, options = {}) {
      await client._hydrateSessions()
      const session = client._requireSession(request.sessionId)
      if (session.cloudChat) return sendToCloud(request, options)
      const token = client._enterLocalTurn(session.id, crypto.randomUUID())
      if (!token) throw new Error('A response is already in progress for this chat.')
      try {
        const turn = await prepareTurn(token, request, options)
        // Before the reply begins: whoever sent the message must know of the turn first.
        await client._whenPersisted()
        void client._runLocalTurn(turn)
        return {
          streamId: token.streamId,
          session: client._toSessionDetail(session),
          assistantMessageId: turn.reply.id,
        }
      } catch (error) {
        client._leaveLocalTurn(token)
        throw error
      }
    },
  }
}

/** Makes an ended reply one that is being written. */
function reopenReply(session: ChatSession, replyId: string): ChatMessage {
  const reply = session.messages.find((message) => message.id === replyId)
  if (!reply || !canContinueReply(reply)) throw new Error('This response cannot be continued.')
  const { toolExecutions, content } = reply
  const reopened = {
    ...resetTurnOutcome(reply),
    ...(toolExecutions && { toolExecutions: endRunningTools(toolExecutions) }),
    content: withoutCutOffNotices(content),
  }
  session.messages = session.messages.map((message) => (message === reply ? reopened : message))
  return reopened
}

/**
 * What a reply to earlier messages is based on: these messages at the end, where models look for
 * what to answer, and without those that wait for replies of their own.
 */
function historyUpTo(messages: readonly ChatMessage[], answeredIds: string[]): ChatMessage[] {
  const waitingIds = findFreeChatReplyDebt(messages)
  return [
    ...messages.filter(({ id }) => !waitingIds.includes(id)),
    ...messages.filter(({ id }) => answeredIds.includes(id)),
  ]
}
