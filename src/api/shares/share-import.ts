import type { ChatMessage, MessageImage, ToolExecution } from '@/foundation/records/chat-records'
import { toBase64 } from '@/platform/files/base64'
import {
  resolveShareMediaUrl,
  type ShareImage,
  type ShareMessage,
  type ShareRecord,
  type ShareToolExecution,
} from './shares'

/** Copies a shared conversation, with its images, into messages for a local chat. */
export async function importShareMessages(
  webUrl: string,
  token: string,
  share: ShareRecord,
): Promise<ChatMessage[]> {
  const copyImages: CopyImages = (images) => copyShareImages(webUrl, token, images ?? [])
  const messages: ChatMessage[] = []
  for (const message of share.messages) {
    if (message.role !== 'user' && message.role !== 'assistant') continue
    messages.push(await copyMessage(message, message.role, copyImages))
  }
  return messages
}

type CopyImages = (images: ShareImage[] | null | undefined) => Promise<MessageImage[]>

async function copyMessage(
  message: ShareMessage,
  role: ChatMessage['role'],
  copyImages: CopyImages,
): Promise<ChatMessage> {
  const images = await copyImages(message.images)
  const toolExecutions: ToolExecution[] = []
  for (const [index, execution] of (message.toolExecutions ?? []).entries()) {
    toolExecutions.push(await copyToolExecution(execution, index, copyImages))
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
  { id, toolName, status, summary, error, durationMs, images: shared }: ShareToolExecution,
  index: number,
  copyImages: CopyImages,
): Promise<ToolExecution> {
  const images = await copyImages(shared)
  return {
    id: id ?? `tool-${index}`,
    toolName,
    status: status === 'running' || status === 'error' ? status : 'success',
    ...(summary && { summary }),
    ...(error && { error }),
    ...(typeof durationMs === 'number' && { durationMs }),
    ...(images.length > 0 && { images }),
  }
}

/** One after another, to spare the phone's memory; an image that fails is left out. */
async function copyShareImages(
  webUrl: string,
  token: string,
  images: ShareImage[],
): Promise<MessageImage[]> {
  const copies: MessageImage[] = []
  for (const { id, ref, mimeType = 'image/jpeg', fileName } of images) {
    const base64 = await downloadShareImage(webUrl, token, ref).catch(() => null)
    if (base64 !== null) copies.push({ id, mimeType, base64, ...(fileName && { fileName }) })
  }
  return copies
}

async function downloadShareImage(webUrl: string, token: string, ref: string): Promise<string> {
  const url = await resolveShareMediaUrl(webUrl, token, ref)
  const response = await fetch(url, { cache: 'no-store' })
  if (!response.ok) throw new Error(`Image download failed (${response.status})`)
  return toBase64(new Uint8Array(await response.arrayBuffer()))
}
