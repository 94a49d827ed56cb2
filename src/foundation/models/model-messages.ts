import type { ChatMessage, MessageImage } from '../records/chat-records'

interface TextPart {
  type: 'text'
  text: string
}

interface ImageUrlPart {
  type: 'image_url'
  image_url: { url: string }
}

/** A message in the form of the chat-completions interface. */
export interface ModelMessage {
  role: ChatMessage['role']
  content: string | (TextPart | ImageUrlPart)[]
}

function toImageUrlPart(image: MessageImage): ImageUrlPart | undefined {
  const data = image.base64 && `data:${image.mimeType || 'image/jpeg'};base64,${image.base64}`
  const url = image.url?.trim() || data
  return url ? { type: 'image_url', image_url: { url } } : undefined
}

export function toOpenAiMessages(
  messages: readonly Pick<ChatMessage, 'role' | 'content' | 'images'>[],
): ModelMessage[] {
  return messages.map(({ role, content, images }) => {
    if (!images?.length) return { role, content }
    const imageParts = images.map(toImageUrlPart).filter((part) => part !== undefined)
    const text = content.trim()
    if (imageParts.length === 0) return { role, content: [{ type: 'text', text: text || content }] }
    return { role, content: text ? [{ type: 'text', text }, ...imageParts] : imageParts }
  })
}
