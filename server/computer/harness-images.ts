import { randomUUID } from 'node:crypto'
import { ApiError } from '../core/api-error'
import type { ServerCore } from '../core/server-core'

const MIME_TYPES = ['image/jpeg', 'image/png', 'image/webp', 'image/gif']
const MAX_BYTES = 10 * 1024 * 1024

/** This part of the protocol reads the text under another name than the others. */
const refusal = (status: 400 | 413 | 415, message: string) =>
  new ApiError(status, message, undefined, { message })

/** Takes the pictures that go with a message to a computer; the message itself only names them. */
export function registerHarnessImages({ signedIn, media }: ServerCore): void {
  signedIn.post('/api/harness/v1/images', async (c) => {
    const { file } = await c.req.parseBody()
    if (!(file instanceof File)) throw refusal(400, 'Choose a picture')
    const { type: mimeType, name: fileName, size: bytes } = file
    if (!MIME_TYPES.includes(mimeType)) throw refusal(415, 'Use a JPEG, PNG, WebP or GIF picture')
    if (bytes > MAX_BYTES) throw refusal(413, 'The picture is larger than 10 MB')
    const id = randomUUID()
    const ref = `orbel://private/v1/harness/${id}`
    const content = new Uint8Array(await file.arrayBuffer())
    media.put(c.var.account.id, ref, { bytes: content, mimeType, fileName })
    return c.json({ id, ref, mimeType, fileName, bytes })
  })
}
