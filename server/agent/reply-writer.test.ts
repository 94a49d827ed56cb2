import { expect, test } from 'vitest'
import type { ChatStore } from '../chats/chat-store'
import { ReplyWriter } from './reply-writer'
import type { Turn } from './turn'

function writeReply(write: (voice: ReplyWriter) => void): string {
  const reply = { content: '' }
  write(
    new ReplyWriter(
      { reply, emit() {} } as unknown as Turn,
      { changed() {} } as unknown as ChatStore,
    ),
  )
  return reply.content
}

test('thoughts end where the text begins, wherever the model writes them', () => {
  const inText = ['<think>It ', 'rains.', '</think>Take', ' a coat.']
  const expected = '<think>It rains.</think>Take a coat.'
  const together = writeReply((voice) => {
    for (const text of inText) voice.say(text)
  })
  expect(together).toBe(expected)
  const apart = writeReply((voice) => {
    voice.think('It ')
    voice.think('rains.')
    voice.say('Take')
    voice.say(' a coat.')
  })
  expect(apart).toBe(expected)
})
