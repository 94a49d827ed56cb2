import type { ChatMessage, MessageImage, ToolExecution } from '@/foundation/records/chat-records'
import type { ReceivedMessage } from '@/foundation/records/message-reader'
import { toBase64 } from '@/platform/files/base64'
import { resolveShareMediaUrl, type ShareRecord } from './shares'

/** Copies a shared conversation, with its images, into messages for a local chat. */
export async function importShareMessages(
  webUrl: string,
  token: string,
  share: ShareRecord,
): Promise<ChatMessage[]> {
  const copyImages: CopyImages = (images = []) => copyShareImages(webUrl, token, images)
  const messages: ChatMessage[] = []
  for (const message of share.messages) {
    if (message.role !== 'user' && message.role !== 'assistant') continue
    messages.push(await copyMessage(message, message.role, copyImages))
  }
  return messages
}

type CopyImages = (images: MessageImage[] | undefined) => Promise<MessageImage[]>

async function copyMessage(
  message: ReceivedMessage,
  role: ChatMessage['role'],
  copyImages: CopyImages,
): Promise<ChatMessage> {
  const images = await copyImages(message.images)
  const toolExecutions: ToolExecution[] = []
  for (const execution of message.toolExecutions ?? []) {
    toolExecutions.push(await copyToolExecution(execution, copyImages))
  }
  return {
    id: message.id,
    role,
    content: message.content ?? '',
    createdAt: message.createdAt ?? new Date().toISOString(),
    ...(images.length > 0 && { images }),
    ...(toolExecutions.length > 0 && { toolExecutions }),
    ...(role === 'assistant' && { turnOutcome: 'complete' }),
  }
}

async function copyToolExecution(
  { id, toolName, status, summary, error, durationMs, images: shared }: ToolExecution,
  copyImages: CopyImages,
): Promise<ToolExecution> {
  const images = await copyImages(shared)
  return {
    ...{ id, toolName, status },
    ...(summary && { summary }),
    ...(error && { error }),
    ...(durationMs !== undefined && { durationMs }),
    ...(images.length > 0 && { images }),
  }
}

/** One after another, to spare the phone's memory; an image that fails is left out. */
async function copyShareImages(
  webUrl: string,
  token: string,
  images: MessageImage[],
): Promise<MessageImage[]> {
  const copies: MessageImage[] = []
  for (const { id, ref, mimeType, fileName } of images) {
    const base64 = ref && (await fetchShareImageInline(webUrl, token, ref).catch(() => null))
    if (!base64) continue
    copies.push({ id, mimeType: mimeType || 'image/jpeg', base64, ...(fileName && { fileName }) })
  }
  return copies
}

async function fetchShareImageInline(webUrl: string, token: string, ref: string): Promise<string> {
  const url = await resolveShareMediaUrl(webUrl, token, ref)
  const response = await fetch(url, { cache: 'no-store' })
  if (!response.ok) throw new Error(`Image download failed (${response.status})`)
  return toBase64(new Uint8Array(await response.arrayBuffer()))
}
