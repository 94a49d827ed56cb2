import type { ChatMessage, MessageImage } from '../records/chat-records'
import type { ImageReplayStrategy } from '../records/client-settings'

/** The text that stands for an image that is not sent. */
function imagePlaceholder(image: MessageImage, index: number): string {
  const fileName = image.fileName?.trim()
  const caption = image.caption?.trim()
  if (fileName && caption) return `[Image: ${fileName} — ${caption}]`
  return `[Image: ${fileName || caption || `image ${index + 1}`}]`
}

function appendPlaceholders(
  text: string,
  images: readonly MessageImage[],
  separator: string,
): string {
  return [text.trim(), images.map(imagePlaceholder).join(' ')].filter(Boolean).join(separator)
}

export function appendImagePlaceholders(
  text: string,
  images: readonly MessageImage[] = [],
): string {
  return appendPlaceholders(text, images, '\n')
}

/** The message with only these images; the others leave a paragraph of placeholders. */
function keepImages(
  message: ChatMessage,
  kept: MessageImage[],
  dropped: readonly MessageImage[],
): ChatMessage {
  if (dropped.length === 0) return { ...message, images: kept }
  const content = appendPlaceholders(message.content, dropped, '\n\n')
  return { ...message, content, images: kept.length > 0 ? kept : undefined }
}

function applyRollingWindowReplay(
  messages: readonly ChatMessage[],
  windowTurns: number,
): ChatMessage[] {
  const userMessages = messages.filter((message) => message.role === 'user')
  const recent = new Set(userMessages.slice(-Math.max(1, windowTurns)))
  return messages.map((message) =>
    message.role === 'user' && message.images?.length && !recent.has(message)
      ? keepImages(message, [], message.images)
      : message,
  )
}

/** The image as the model's server can read it: by reference when it has one, else with its data. */
function classifyReplayImage(image: MessageImage): MessageImage | undefined {
  const mimeType = image.mimeType || 'image/jpeg'
  const url = image.url?.trim()
  const ref = image.ref?.trim()
  if (url || ref) return { ...image, mimeType, base64: '', url, ref }
  return image.base64 ? { ...image, mimeType } : undefined
}

/** Without vision in the model every image becomes a placeholder. */
export function applyObjectStorageImageReplay(
  messages: readonly ChatMessage[],
  modelSupportsVision: boolean,
): ChatMessage[] {
  return messages.map((message) => {
    if (!message.images?.length) return message
    const kept: MessageImage[] = []
    const dropped: MessageImage[] = []
    for (const image of message.images) {
      const replayable = modelSupportsVision ? classifyReplayImage(image) : undefined
      if (replayable) kept.push(replayable)
      else dropped.push(image)
    }
    return keepImages(message, kept, dropped)
  })
}

/** Which images of earlier turns go to the model again. The messages given are never changed. */
export function applyImageReplayStrategy(
  messages: readonly ChatMessage[],
  strategy: ImageReplayStrategy = 'rolling-window',
  options: { windowTurns?: number; modelSupportsVision?: boolean } = {},
): ChatMessage[] {
  if (strategy === 'rolling-window') {
    return applyRollingWindowReplay(messages, options.windowTurns ?? 2)
  }
  if (strategy === 'object-storage') {
    return applyObjectStorageImageReplay(messages, options.modelSupportsVision !== false)
  }
  return [...messages]
}
