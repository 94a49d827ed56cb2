import { findWaitingMessages, historyFor } from '@/engine/free-chat/reply-debt'
import { withoutCutOffNotices } from '@/engine/reply/cut-off-notice'
import { canContinueReply, resetTurnOutcome } from '@/engine/reply/reply-continuation'
import { endRunningTools } from '@/engine/reply/tool-execution-list'
import { appendImagePlaceholders } from '@/foundation/models/image-replay'
import { withoutOnlinePrefix } from '@/foundation/models/model-choice'
import { toOpenAiMessages } from '@/foundation/models/model-messages'
import { stampUserMessages } from '@/foundation/models/time-for-model'
import { isFork } from '@/foundation/records/chat-interactions'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { givenIn } from '@/foundation/records/message-reader'
import { addMessage, titleAfterFirstMessage } from '../chats/own-messages'
import {
  sessionWorkingDirectory,
  sessionWorkspaceDisplayPath,
} from '../chats/session-workspace-paths'
import { buildToolList } from '../local-tools/own-tools'
import { offeredTools } from '../local-tools/server-tools'
import { MISSING_CREDENTIALS } from '../model-call/model-request'
import type { LocalTurnToken } from '../turns/running-turns'
import {
  refuseUnseenImages,
  type SendChat,
  type SendChatOptions,
  type SendChatRequest,
} from '../turns/send-chat'
import { describeSentImages } from './chat-log'
import { nameByModel } from './chat-titles'
import type { LocalParts } from './local-parts'
import { LocalReply, type LocalTurn } from './local-reply'
import { prepareReplay } from './replay-preparation'
import { buildSystemPrompt } from './system-prompt'
import { runLocalTurn, type TurnParts } from './turn-loop'

type LocalSendParts = LocalParts &
  TurnParts & {
    ensureSessionWorkspace: (sessionId: string) => Promise<void>
    /** What is known of the user, for the model. */
    readCards: (signal: AbortSignal) => Promise<string | undefined>
  }

/** Resolves when the turn has begun, whose text and end the chat stream tells. */
export function localSend(
  parts: LocalSendParts,
  startTurn = (turn: LocalTurn): unknown => runLocalTurn(parts, turn),
): SendChat {
  const { account, settings, chats, details, turns, freeChat, mcpClient, log } = parts
  const { undoLog, ensureSessionWorkspace, readCards } = parts

  function addUserMessage(chat: ChatSession, request: SendChatRequest): string {
    const { content, images, modelId = 'auto' } = request
    const { id } = addMessage(chat, { role: 'user', ...givenIn(request) })
    // The composer offers it again for the next message.
    chat.modelId = modelId
    if (titleAfterFirstMessage(chat) && settings.chat().generateTitles) {
      const text = appendImagePlaceholders(content.trim(), images)
      nameByModel(parts, chat.id, text).catch((error) =>
        console.warn('[title] Failed to generate session title:', error),
      )
    }
    return id
  }

  /** The row that the turn writes; a new message comes before it. */
  function prepareReply(
    chat: ChatSession,
    request: SendChatRequest,
    { continueAssistantMessageId, repayReplyToIds = [] }: SendChatOptions,
  ): ChatMessage {
    if (continueAssistantMessageId) {
      const reply = reopenReply(chat, continueAssistantMessageId)
      chats.save()
      return reply
    }
    freeChat.adoptDefault(chat)
    const isRepayment = repayReplyToIds.length > 0
    const replyToMessageIds = isRepayment ? repayReplyToIds : [addUserMessage(chat, request)]
    const isLinked = isRepayment || freeChat.isOn(chat)
    const reply = {
      role: 'assistant',
      content: '',
      ...(isLinked && { replyToMessageIds }),
    } as const
    const row = addMessage(chat, reply)
    chats.change(chat, {})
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
    refuseUnseenImages(account.models, request)
    // Before anything is written: a refused message goes back to whoever sent it.
    if (!account.state.litellmUrl || !account.modelKey) throw new Error(MISSING_CREDENTIALS)
    // A next message waits only for this one to stand in the chat: to sum up a long one takes a while.
    const { chat, reply, history } = await turns.sendInOrder(sessionId, async () => {
      await Promise.all([request.whenKept, ensureSessionWorkspace(sessionId)])
      if (turns.isOver(token)) throw new Error('Cancelled')
      const chat = chats.require(sessionId)
      const reply = prepareReply(chat, request, options)
      const { messages } = chat
      const history = isRepayment
        ? historyFor(repayReplyToIds, messages, findWaitingMessages(messages))
        : messages
      return { chat, reply, history }
    })
    const { signal } = token.abort
    const [replayed, cards] = await Promise.all([
      prepareReplay(parts, sessionId, history, modelId, signal),
      isFork(chat) ? undefined : readCards(signal),
    ])
    const messages = toOpenAiMessages(stampUserMessages(replayed))
    const wireModelId = withoutOnlinePrefix(modelId)
    if (!continueAssistantMessageId) {
      const messageId = history.findLast((message) => message.role === 'user')?.id
      const about = { streamId, messageId, modelId: wireModelId, inputImages: images }
      const event = describeSentImages({ ...about, replayed, messages }, settings.chat())
      if (event) await log.record(sessionId, event)
    }

    const serverTools = offeredTools({ mcpClient }, chat)
    const unseen = await undoLog.unseenIn(chat)
    const prompt = buildSystemPrompt({
      workingDirectory: sessionWorkingDirectory(sessionId),
      serverTools,
      maxToolCalls: settings.harness().maxToolCallsPerTurn,
      hasCloudChats: account.cloudAuth() !== null,
      // A bare "plan.md" would be taken for a note.
      changedUnseen: unseen.map(({ isVault, storePath }) =>
        isVault
          ? `vault/${storePath}`
          : `workspace/${sessionWorkspaceDisplayPath(sessionId, storePath)}`,
      ),
      cards,
    })
    return {
      token,
      reply: new LocalReply(chat, reply, (event) => turns.tell(event)),
      requestText: content,
      modelId,
      wireModelId,
      reasoningEffort,
      messages: [{ role: 'system', content: prompt }, ...messages],
      tools: buildToolList(serverTools),
    }
  }

  return async (request, options = {}) => {
    const chat = chats.require(request.sessionId)
    const { continueAssistantMessageId } = options
    const token = turns.beginLocal(chat.id, crypto.randomUUID(), continueAssistantMessageId)
    if (!token) throw new Error('A response is already in progress for this chat.')
    try {
      const turn = await prepareTurn(token, request, options)
      // Before the reply begins: whoever sent the message must know of the turn first.
      await chats.whenSaved()
      chats.announce(chat)
      startTurn(turn)
      return {
        streamId: token.streamId,
        session: details.of(chat),
        assistantMessageId: turn.reply.id,
      }
    } catch (error) {
      turns.endLocal(token)
      throw error
    }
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
