import type { ChatMessage, ChatSession } from '../records/chat-records'

const AUTO = 'auto'
const ONLINE = 'online:'

/** A model that can be chosen. An id may begin "online:"; "auto" lets the server choose. */
export interface ModelChoice {
  id: string
}

export interface ModelPickMemory {
  savedModelId?: string
  recentHistory?: string[]
}

export function isAutoModelId(id: string | null | undefined): boolean {
  return id === AUTO || id === ONLINE + AUTO
}

export function withoutOnlinePrefix(id: string): string {
  return id.startsWith(ONLINE) ? id.slice(ONLINE.length) : id
}

/** A model as the user reads it. */
export function modelLabel(id: string): string {
  return isAutoModelId(id) ? 'Auto' : withoutOnlinePrefix(id)
}

/** The same model may be listed with or without the prefix. */
function matchModelId(id: string | undefined, choices: readonly ModelChoice[]): string | undefined {
  if (!id) return undefined
  const isOffered = (wanted: string) => choices.some((choice) => choice.id === wanted)
  if (isOffered(id)) return id
  if (isAutoModelId(id)) return findAutoModelId(choices)
  const otherForm = id.startsWith(ONLINE) ? withoutOnlinePrefix(id) : ONLINE + id
  return isOffered(otherForm) ? otherForm : undefined
}

function findAutoModelId(choices: readonly ModelChoice[]): string | undefined {
  return choices.find((choice) => isAutoModelId(choice.id))?.id
}

export const MODEL_PICK_HISTORY_LENGTH = 3

/** The model that the last picks agree on. */
export function repeatedPick(history: readonly string[] = []): string | undefined {
  const last = history.slice(-MODEL_PICK_HISTORY_LENGTH)
  return last.length === MODEL_PICK_HISTORY_LENGTH && new Set(last).size === 1 ? last[0] : undefined
}

/** The id for a new chat; nothing when there is no model. */
export function pickDefaultModel(
  choices: readonly ModelChoice[],
  memory: ModelPickMemory,
): string | undefined {
  return (
    matchModelId(memory.savedModelId, choices) ??
    matchModelId(repeatedPick(memory.recentHistory), choices) ??
    findAutoModelId(choices) ??
    choices[0]?.id
  )
}

export function resolveModelChoice(
  choices: readonly ModelChoice[],
  currentId: string | undefined,
  memory: ModelPickMemory,
): string | undefined {
  return matchModelId(currentId, choices) ?? pickDefaultModel(choices, memory)
}

/** In a cloud chat a chosen model holds only while the server really answers with it. */
export function resolveCloudModel(
  choices: readonly ModelChoice[],
  modelId: string | undefined,
  { routedModelId }: { routedModelId?: string } = {},
): string | undefined {
  const auto = findAutoModelId(choices)
  const chosen = matchModelId(modelId, choices)
  if (isAutoModelId(chosen)) return chosen
  if (!chosen?.startsWith(ONLINE)) return auto ?? chosen ?? choices[0]?.id
  const routed = routedModelId?.trim()
  const isStillUsed =
    !routed || (matchModelId(routed, choices) ?? matchModelId(ONLINE + routed, choices)) === chosen
  return isStillUsed ? chosen : (auto ?? chosen)
}

/**
 * The model of the newest reply that names one, since the user last wrote: what answered before says
 * nothing of a model that was picked for that message.
 */
export function lastAssistantModelId(
  messages: readonly Pick<ChatMessage, 'role' | 'modelId'>[],
): string | undefined {
  return messages
    .slice(messages.findLastIndex(({ role }) => role === 'user') + 1)
    .findLast((message) => message.role === 'assistant' && message.modelId?.trim())
    ?.modelId?.trim()
}

type ChatModelFields = Partial<
  Pick<ChatSession, 'cloudChat' | 'modelId' | 'messages' | 'cloudContextUsage'>
>

/** The id of the model that a chat uses; nothing when there is no model. */
export function resolveSessionModel(
  choices: readonly ModelChoice[],
  chat: ChatModelFields,
  memory: ModelPickMemory,
): string | undefined {
  if (!chat.cloudChat) return resolveModelChoice(choices, chat.modelId, memory)
  const usage = chat.cloudContextUsage as { model?: string } | undefined
  return resolveCloudModel(choices, chat.modelId, {
    routedModelId: usage?.model || lastAssistantModelId(chat.messages ?? []),
  })
}

/** The server's model id as chats keep it; nothing when it is a model of the device. */
export function toOnlineModelId(serverModelId: string | null | undefined): string | undefined {
  const id = serverModelId?.trim()
  if (isAutoModelId(id)) return ONLINE + AUTO
  return id?.startsWith(ONLINE) ? id : undefined
}

/** A chat's model id as the server's turns take it. */
export function toCloudTurnModelId(localModelId: string | null | undefined): string {
  return localModelId?.startsWith(ONLINE) ? withoutOnlinePrefix(localModelId) : AUTO
}
