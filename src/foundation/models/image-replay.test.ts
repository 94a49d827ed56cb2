import { expect, test } from 'vitest'
import type { ChatMessage, MessageImage } from '../records/chat-records'
import { appendImagePlaceholders, applyImageReplayStrategy } from './image-replay'

const image = (change: Partial<MessageImage> = {}): MessageImage => ({
  mimeType: 'image/png',
  base64: 'AAAA',
  ...change,
})

const said = (content: string, ...images: MessageImage[]): ChatMessage => ({
  id: content,
  role: 'user',
  content,
  createdAt: '',
  images,
})

test('a placeholder names the image as well as it can', () => {
  const images = [
    image({ fileName: 'a.png', caption: ' A cat ' }),
    image({ caption: 'A dog' }),
    image({ fileName: ' ' }),
  ]
  expect(appendImagePlaceholders(' Look ', images)).toBe(
    'Look\n[Image: a.png — A cat] [Image: A dog] [Image: image 3]',
  )
  expect(appendImagePlaceholders('', [image()])).toBe('[Image: image 1]')
  expect(appendImagePlaceholders(' Look ')).toBe('Look')
})

test.each([
  [2, ['One\n\n[Image: image 1]', 'Two', 'Reply', 'Three'], [undefined, 1, 1, 0]],
  [
    0,
    ['One\n\n[Image: image 1]', 'Two\n\n[Image: image 1]', 'Reply', 'Three'],
    [undefined, undefined, 1, 0],
  ],
])('a window of %d keeps the images of the last user messages', (windowTurns, texts, counts) => {
  const reply: ChatMessage = { ...said('Reply', image()), role: 'assistant' }
  const messages = [said('One', image()), said('Two', image()), reply, said('Three')]
  const before = structuredClone(messages)
  const replayed = applyImageReplayStrategy(messages, 'rolling-window', { windowTurns })
  expect(replayed.map((message) => message.content)).toEqual(texts)
  expect(replayed.map((message) => message.images?.length)).toEqual(counts)
  expect(messages).toEqual(before)
})

test('stored images go by reference, others with their data, and the rest as placeholders', () => {
  const message = said(
    'Look',
    image({ fileName: 'gone.png', base64: '' }),
    image({ url: ' https://x/1 ' }),
    image({ mimeType: '' }),
  )
  const [seen] = applyImageReplayStrategy([message], 'object-storage')
  expect(seen).toEqual({
    ...message,
    content: 'Look\n\n[Image: gone.png]',
    images: [image({ url: 'https://x/1', base64: '' }), image({ mimeType: 'image/jpeg' })],
  })
  const options = { modelSupportsVision: false }
  const [unseen] = applyImageReplayStrategy([message], 'object-storage', options)
  expect(unseen).toEqual({
    ...message,
    content: 'Look\n\n[Image: gone.png] [Image: image 2] [Image: image 3]',
    images: undefined,
  })
})
