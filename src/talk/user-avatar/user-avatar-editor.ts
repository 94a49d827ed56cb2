import { avatarErrorMessageKey } from '@/api/media/avatar-state'
import type { MobileClient } from '@/client/mobile-client'
import { tell } from '@/foundation/ask'
import type { Translate } from '@/foundation/i18n/translate'

/** Lets the user choose another picture, as it is, until it can be cut to size. */
export async function openUserAvatarEditor(client: MobileClient, t: Translate): Promise<void> {
  const file = await choosePicture()
  if (!file) return
  const bytes = new Uint8Array(await file.arrayBuffer())
  const result = await client.uploadAvatar({ bytes, fileName: file.name, mimeType: file.type })
  if ('error' in result) await tell(t(avatarErrorMessageKey(result.code)))
}

function choosePicture(): Promise<File | undefined> {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = 'image/*'
  input.hidden = true
  document.body.append(input)
  return new Promise((resolve) => {
    const end = () => {
      resolve(input.files?.[0])
      input.remove()
    }
    input.addEventListener('change', end)
    input.addEventListener('cancel', end)
    input.click()
  })
}
