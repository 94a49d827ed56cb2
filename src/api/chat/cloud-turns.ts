import type {
  AskUserAnswer,
  AskUserResponse,
  GivenMessage,
  MessageImage,
  MessageReaction,
} from '@/foundation/records/chat-records'
import { normalizeReactions } from '@/foundation/records/message-reactions'
import { givenIn } from '@/foundation/records/message-reader'
import { asText, isRecord, type JsonObject, nonEmptyTrimmed } from '@/foundation/values/json-values'
import { nonEmptyText, orElse, recordReader } from '@/foundation/values/record-reader'
import type { ClientContext } from '../account/device-identity'
import type { CloudAuth } from '../http/client-headers'
import { CloudChatApiError, type CloudTurnSubmitResult } from './cloud-chat-records'
import {
  readAnswer,
  requestCloudChat,
  requireValid,
  sessionPath,
  turnPath,
} from './cloud-chat-request'

/** A turn refused because too many run at once is submitted again after this wait. */
export const TURN_SLOT_RETRY_MS = 5000

export function isTurnConcurrentLimitError(error: unknown): boolean {
  return error instanceof CloudChatApiError && error.code === 'TURN_CONCURRENT_LIMIT'
}

/** The server wants the text put into the running free chat instead of starting a turn. */
export function isUseFreeChatInsertError(error: unknown): boolean {
  return error instanceof CloudChatApiError && error.code === 'USE_FREE_CHAT_INSERT'
}

interface MessageOptions extends Omit<GivenMessage, 'content'> {
  modelId?: string
}

export interface CloudTurnOptions extends MessageOptions {
  reasoningEffort?: string
  /** Runs the chat again from this user message. */
  rewindFromMessageId?: string
  clientContext?: ClientContext
  locale?: string
  signal?: AbortSignal
}

const readSubmittedTurn = recordReader<CloudTurnSubmitResult>(
  { turnId: nonEmptyText, streamId: orElse(asText, '') },
  { assistantMessageId: asText, userMessageId: asText },
)

export async function submitCloudTurn(
  auth: CloudAuth,
  sessionId: string,
  content: string,
  options: CloudTurnOptions = {},
): Promise<CloudTurnSubmitResult> {
  const { clientContext } = options
  const turn = await requestCloudChat(auth, {
    method: 'POST',
    path: sessionPath(sessionId, '/turns'),
    body: {
      ...messageBody(content, options),
      reasoningEffort: nonEmptyTrimmed(options.reasoningEffort),
      rewindFromMessageId: nonEmptyTrimmed(options.rewindFromMessageId),
      clientContext: clientContext && Object.keys(clientContext).length ? clientContext : undefined,
      locale: options.locale || undefined,
    },
    signal: options.signal,
    failure: 'Failed to submit turn',
  })
  return readAnswer(turn, readSubmittedTurn, 'cloud turn')
}

/** Adds a message to a chat whose agent is still writing. */
export async function postFreeChatInsert(
  auth: CloudAuth,
  sessionId: string,
  content: string,
  options: MessageOptions = {},
): Promise<{ userMessageId: string }> {
  const answer = await requestCloudChat<{ userMessageId: string }>(auth, {
    method: 'POST',
    path: sessionPath(sessionId, '/free-chat/insert?window=none'),
    body: messageBody(content, options),
    failure: 'Failed to insert free-chat message',
  })
  requireValid(typeof answer.userMessageId === 'string', 'free-chat insert')
  return answer
}

function messageBody(content: string, { modelId = 'auto', ...others }: MessageOptions) {
  const { images, ...given } = givenIn({ ...others, content })
  return { ...given, modelId, images: images?.map(withoutEmptyFields) }
}

function withoutEmptyFields({ mimeType, base64, ...others }: MessageImage) {
  const { fileName, id, ref, url, caption } = others
  const filled = Object.entries({ fileName, id, ref, url, caption }).filter(([, value]) => value)
  return { mimeType, base64, ...Object.fromEntries(filled) }
}

/** Asks the server whether a new message should cut the running reply short. */
export async function postFreeChatInterrupt(
  auth: CloudAuth,
  sessionId: string,
  content: string,
): Promise<{ interrupt: Record<string, unknown>; interrupted: boolean }> {
  const { interrupt, interrupted } = await requestCloudChat<{
    interrupt: Record<string, unknown>
    interrupted?: unknown
  }>(auth, {
    method: 'POST',
    path: sessionPath(sessionId, '/free-chat/interrupt'),
    body: { content },
    failure: 'Failed to evaluate free-chat interrupt',
  })
  requireValid(isRecord(interrupt), 'free-chat interrupt')
  return { interrupt, interrupted: Boolean(interrupted) }
}

export async function cancelCloudTurn(auth: CloudAuth, turnId: string): Promise<void> {
  await requestCloudChat(auth, {
    method: 'POST',
    path: turnPath(turnId, '/cancel'),
    body: {},
    failure: 'Failed to cancel turn',
  })
}

/** Answers the question that a running turn waits for. */
export async function postCloudAskUserAnswer(
  auth: CloudAuth,
  turnId: string,
  { requestId, cancelled, answers }: AskUserResponse,
): Promise<void> {
  await requestCloudChat(auth, {
    method: 'POST',
    path: turnPath(turnId, '/ask-user'),
    body: cancelled ? { requestId, cancelled } : { requestId, answers },
    failure: 'Failed to respond to ask.user',
  })
}

/** Lets the running turn go on without an answer. */
export async function postAskUserDefer(auth: CloudAuth, sessionId: string): Promise<void> {
  await requestCloudChat(auth, {
    method: 'POST',
    path: sessionPath(sessionId, '/ask-user/defer'),
    body: {},
    failure: 'Failed to release the question',
  })
}

export interface ChatInteractionOutcome {
  ok?: boolean
  /** "deferred" when the turn had gone on without the answer. */
  mode?: string
  status?: string
  answerMessageId?: string
}

export function answerChatInteraction(
  auth: CloudAuth,
  sessionId: string,
  interactionId: string,
  { cancelled, answers = [] }: { cancelled?: boolean; answers?: readonly AskUserAnswer[] },
): Promise<ChatInteractionOutcome> {
  return requestCloudChat(auth, {
    method: 'POST',
    path: sessionPath(sessionId, `/interactions/${encodeURIComponent(interactionId)}`),
    body: cancelled ? { cancelled } : { answers },
    failure: 'Failed to answer the question',
  })
}

export async function postMessageReaction(
  auth: CloudAuth,
  sessionId: string,
  messageId: string,
  emoji: string,
  on: boolean,
): Promise<MessageReaction[]> {
  const { reactions } = await requestCloudChat<JsonObject>(auth, {
    method: 'POST',
    path: sessionPath(sessionId, `/messages/${encodeURIComponent(messageId)}/reactions`),
    body: { emoji, on },
    failure: 'Failed to react',
  })
  return normalizeReactions(reactions) ?? []
}

export function postSubagentJobControl(
  auth: CloudAuth,
  sessionId: string,
  jobId: string,
  action: 'start' | 'pause' | 'cancel',
): Promise<unknown> {
  return requestCloudChat(auth, {
    method: 'POST',
    path: jobPath(sessionId, jobId, '/control'),
    body: { action },
    failure: `Failed to ${action} background job`,
  })
}

export function postSubagentJobResume(
  auth: CloudAuth,
  sessionId: string,
  jobId: string,
  note = '',
): Promise<unknown> {
  return requestCloudChat(auth, {
    method: 'POST',
    path: jobPath(sessionId, jobId, '/resume'),
    body: note.trim() ? { note } : {},
    failure: 'Failed to resume background job',
  })
}

function jobPath(sessionId: string, jobId: string, rest: string): string {
  return sessionPath(sessionId, `/subagent-jobs/${encodeURIComponent(jobId)}${rest}`)
}
