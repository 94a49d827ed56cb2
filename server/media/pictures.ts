import { randomUUID } from 'node:crypto'
import type { Context } from 'hono'
import type { AvatarState } from '@/api/media/avatar-state'
import { ApiError } from '../core/api-error'
import type { MediaStore } from '../core/state/media-store'

const MAX_BYTES = 2 * 1024 * 1024
const MIME_TYPES = ['image/jpeg', 'image/png', 'image/webp']

/** Takes the picture of an upload in place of an earlier one. Nobody reviews it here. */
export async function replacePicture(
  c: Context,
  media: MediaStore,
  accountId: string,
  earlier: AvatarState | null,
): Promise<AvatarState> {
  const file = (await c.req.parseBody()).file
  if (!(file instanceof File)) throw new ApiError(400, 'Choose a picture', 'FILE_REQUIRED')
  if (!MIME_TYPES.includes(file.type)) {
    throw new ApiError(400, 'Use a JPEG, PNG or WebP picture', 'INVALID_MIME')
  }
  if (file.size === 0) throw new ApiError(400, 'The file is empty', 'EMPTY_FILE')
  if (file.size > MAX_BYTES) {
    throw new ApiError(413, 'The picture is larger than 2 MB', 'FILE_TOO_LARGE')
  }
  const ref = `orbel://private/v1/avatar/${randomUUID()}`
  const { type: mimeType, name: fileName } = file
  media.put(accountId, ref, {
    bytes: new Uint8Array(await file.arrayBuffer()),
    mimeType,
    fileName,
  })
  if (earlier?.ref) media.remove(accountId, earlier.ref)
  const generation = (earlier?.generation ?? 0) + 1
  return { status: 'none', generation, ref, officialRef: ref, pendingRef: null, mimeType, fileName }
}
