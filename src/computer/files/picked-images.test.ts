import { expect, test, vi } from 'vitest'
import { readImageAttachment } from '@/talk/composer/image-attachments'
import { type ComputerCore, createComputerStore } from '../screen/computer-core'
import { createComputerComposer } from '../sending/composer-state'
import { uploadHarnessImage } from './image-upload'
import { createPickedImages } from './picked-images'

vi.mock('@/talk/composer/image-attachments')
vi.mock('./image-upload')

test('a photo that is still being read when its screen goes is not uploaded, and says so', async () => {
  const photo = { mimeType: 'image/png', base64: 'AA==' }
  vi.mocked(readImageAttachment).mockResolvedValue(photo)
  vi.mocked(uploadHarnessImage).mockReturnValue(new Promise(() => {}))
  const client = { getChatMaxImages: () => 4 } as ComputerCore['client']
  const composer = createComputerComposer()
  const images = createPickedImages(
    { client, composer, store: createComputerStore() },
    { getAuth: () => ({ webUrl: '', accessToken: '', deviceId: '' }), t: () => String },
  )
  const status = () => composer.get().images[0]?.status
  const file = new File(['.'], 'photo.png', { type: 'image/png' })
  images.add([file])
  images.endUploads()
  await new Promise((resolve) => setTimeout(resolve))
  expect(status()).toBe('error')
  expect(uploadHarnessImage).not.toHaveBeenCalled()
})
