import { expect, test } from 'vitest'
import { toOpenAiMessages } from './model-messages'

const empty = { mimeType: 'image/png', base64: '' }
const inline = { mimeType: '', base64: 'AAAA' }
const byUrl = { ...inline, url: ' https://x/1 ' }
const imageUrl = (url: string) => ({ type: 'image_url', image_url: { url } })

test.each([
  ['no images', ' Hi ', undefined, ' Hi '],
  [
    'text and images',
    ' Hi ',
    [byUrl, empty, inline],
    [
      { type: 'text', text: 'Hi' },
      imageUrl('https://x/1'),
      imageUrl('data:image/jpeg;base64,AAAA'),
    ],
  ],
  ['an image alone', ' ', [byUrl], [imageUrl('https://x/1')]],
  ['an image without anything to send', '', [empty], [{ type: 'text', text: '' }]],
])('a message for the model with %s', (_, content, images, expected) => {
  expect(toOpenAiMessages([{ role: 'user', content, images }])).toEqual([
    { role: 'user', content: expected },
  ])
})
