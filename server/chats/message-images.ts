import { randomUUID } from 'node:crypto'
import type { GivenMessage, MessageImage } from '@/foundation/records/chat-records'
import { givenIn } from '@/foundation/records/message-reader'
import { asList, isRecord, type JsonObject, nonEmptyTrimmed } from '@/foundation/values/json-values'
import { ApiError } from '../core/api-error'
import type { MediaStore } from '../core/state/media-store'
import { type Chat, chatRef } from './record'

/** The app learns this number from the account's global settings. */
export const MAX_IMAGES = 6

/** What the user gives with a new message, as the chat keeps it. */
export function keepGiven(chat: Chat, body: JsonObject, media: MediaStore): GivenMessage {
  const given = givenIn(body)
  const content = given.content.trim()
  const images = keepImages(chat, body.images, media)
  if (!content && images.length === 0) throw new ApiError(400, 'A message is required.')
  return { ...given, content, images: images.length > 0 ? images : undefined }
}

/** Keeps the pictures of a new message as files; the message only names them. */
export function keepImages(chat: Chat, images: unknown, media: MediaStore): MessageImage[] {
  const given = asList(images).filter(isRecord)
  if (given.length > MAX_IMAGES) {
    const text = `Send at most ${MAX_IMAGES} images per message.`
    throw new ApiError(400, text, 'TOO_MANY_IMAGES', { maxImages: MAX_IMAGES })
  }
  return given.flatMap((image) => {
    const mimeType = nonEmptyTrimmed(image.mimeType) ?? 'image/jpeg'
    const fileName = nonEmptyTrimmed(image.fileName)
    const caption = nonEmptyTrimmed(image.caption)
    const about = {
      mimeType,
      base64: '',
      ...(fileName && { fileName }),
      ...(caption && { caption }),
    }
    const data = nonEmptyTrimmed(image.base64)
    const known = nonEmptyTrimmed(image.ref)
    if (!data) return known && media.find(chat.accountId, known) ? { ...about, ref: known } : []
    const id = randomUUID()
    const ref = `${chatRef(chat)}/images/${id}`
    media.put(chat.accountId, ref, {
      bytes: new Uint8Array(Buffer.from(data, 'base64')),
      mimeType,
      fileName,
    })
    return { ...about, id, ref }
  })
}
