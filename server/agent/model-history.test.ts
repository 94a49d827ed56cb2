import { expect, test } from 'vitest'
import type { ChatInteraction, ChatMessage, ToolExecution } from '@/foundation/records/chat-records'
import type { MediaStore } from '../core/state/media-store'
import { modelHistory } from './model-history'

const said = (id: string, role: ChatMessage['role'], extra: Partial<ChatMessage> = {}) => ({
  ...{ id, role, content: id, createdAt: '2026-01-01T00:00:00Z' },
  ...extra,
})

test('of several messages written during a reply, the model answers the one whose turn it is', () => {
  const messages = [
    said('first', 'user'),
    said('reply to first', 'assistant'),
    said('second', 'user'),
    said('third', 'user'),
    said('reply to second', 'assistant', { replyToMessageIds: ['second'] }),
  ]
  const read = (chat: { messages: ChatMessage[]; unanswered: string[] }, reply: ChatMessage) =>
    modelHistory({ accountId: 'a', ...chat }, reply, {} as MediaStore).map(
      ({ content }) => String(content).split('\n')[0],
    )

  const [, , , , second] = messages as [
    ChatMessage,
    ChatMessage,
    ChatMessage,
    ChatMessage,
    ChatMessage,
  ]
  expect(read({ messages, unanswered: ['third'] }, second).at(-1)).toBe('second')
  const third = said('reply to third', 'assistant', { replyToMessageIds: ['third'] })
  expect(read({ messages: [...messages, third], unanswered: [] }, third).slice(-3)).toEqual([
    'second',
    'reply to second',
    'third',
  ])
})

test('what was written since a question tells what it quotes', () => {
  const messages = [
    ...[said('The recipe', 'assistant'), said('Delete my drafts', 'user')],
    said('Keep this one', 'user', { quoteMessageId: 'The recipe' }),
    said('reply', 'assistant', { replyToMessageIds: ['Delete my drafts'] }),
  ]
  const chat = { accountId: 'a', messages, unanswered: ['Keep this one'] }
  const question = modelHistory(chat, messages[3]!, {} as MediaStore).at(-1)
  expect(question?.content).toContain('> The recipe\n\nKeep this one')
})

test('a reply that goes on after it has read much still knows what was asked', () => {
  const book = { id: 'r', toolName: 'file_read', summary: 'book.txt', result: 'x'.repeat(130_000) }
  const stopped = said('Well', 'assistant', {
    turnOutcome: 'stopped',
    toolExecutions: [{ ...book, status: 'success' }],
  })
  const reply = said('reply', 'assistant')
  const messages = [said('Before', 'user'), said('How does it end?', 'user'), stopped, reply]
  const read = modelHistory({ accountId: 'a', messages }, reply, {} as MediaStore)
  expect(read[0]?.content).toContain('How does it end?')
})

test('the user can go on asking about their newest pictures', () => {
  const picture = { mimeType: 'image/png', base64: 'AAAA', fileName: 'plant.png' }
  const shown = (id: string) => said(id, 'user', { images: [picture] })
  const asked = (id: string) => said(id, 'user')
  const picturesIn = (...questions: ChatMessage[]) => {
    const reply = said('reply', 'assistant')
    const chat = { accountId: 'a', messages: [...questions, reply] }
    const read = modelHistory(chat, reply, {} as MediaStore)
    return read.map(({ content }) => JSON.stringify(content).split('"image_url":').length - 1)
  }
  const plant = shown('What is this?')
  const questions = ['How much water?', 'And light?', 'Is that spot bad?'].map(asked)
  expect(picturesIn(plant, ...questions)).toEqual([1, 0, 0, 0])
  expect(picturesIn(plant, ...Array.from('0123456789', asked))[0]).toBe(0)
  expect(picturesIn(plant, shown('Or this?'), ...questions)).toEqual([1, 1, 0, 0, 0])
  // Each goes to the model with every message: many of them would leave no room for the words.
  expect(picturesIn(plant, shown('b'), shown('c'), asked('d'))).toEqual([0, 1, 1, 0])
  // Some refuse a picture for good: the chat would stand still as long as it goes out.
  const refused = said('', 'assistant', { turnOutcome: 'error' })
  expect(picturesIn(plant, refused, asked('a'), asked('b'))).toEqual([0, 0, 0])
  const others = [
    said('', 'assistant', { turnOutcome: 'complete', replyToMessageIds: ['before'] }),
    said('', 'assistant', { turnOutcome: 'interrupted', replyToMessageIds: [plant.id] }),
  ]
  expect(picturesIn(plant, ...others, refused, asked('a'), asked('b'))).toEqual([0, 0, 0])
})

test.each([
  ['vault.edit', '{"path":"a.md","passage":"blue","text":"red"}'],
  ['vault.restore', '{"path":"a.md","anyway":true}'],
])('the model goes on knowing which %s the user has not agreed to yet', (toolName, given) => {
  const tool = { id: 'e', toolName, summary: 'a.md', arguments: given }
  const refused: ToolExecution = { ...tool, status: 'error', error: 'Put off' }
  const edited = said('Shall I?', 'assistant', { toolExecutions: [refused] })
  const reply = said('reply', 'assistant')
  const messages = [said('Red', 'user'), edited, said('Yes please', 'user'), reply]
  const [, read] = modelHistory({ accountId: 'a', messages }, reply, {} as MediaStore)
  expect(read?.content).toContain(`Put off ${given}`)
})

test('the model goes on knowing what the user answered to its questions', () => {
  const options = ['Medium', 'Large'].map((label) => ({ id: label, label }))
  const asked = (prompt: string, otherText?: string): ChatInteraction => ({
    ...{ id: prompt, kind: 'ask', status: 'answered', deferrable: true, turnId: '', createdAt: '' },
    questions: [{ id: 'q', prompt, options, allowMultiple: false, allowOther: true }],
    answers: [{ questionId: 'q', selectedOptionIds: ['Large'], otherText }],
  })
  const ran = (toolName: string, summary: string): ToolExecution => ({
    ...{ id: summary, toolName, summary, status: 'success' },
  })
  const pizza = said('Of course', 'assistant', {
    toolExecutions: ['Put off?', 'Size?', 'On it?']
      .map((prompt) => ran('ask.user', prompt))
      .toSpliced(2, 0, ran('time.now', '9:00')),
    interactions: [
      asked('Change the note?'),
      { ...asked('Put off?'), status: 'pending', answers: undefined },
      asked('Size?'),
      asked('On it?', 'no olives'),
    ],
  })
  const reply = said('reply', 'assistant')
  const messages = [said('A pizza', 'user'), pizza, said('The same again', 'user'), reply]
  const chat = { accountId: 'a', messages, noteQuestions: { 'Change the note?': 'Pizza.md' } }
  const [, read] = modelHistory(chat, reply, {} as MediaStore)
  const lines = String(read?.content).match(/^\w.+$/gm)
  expect(lines).toEqual([
    'Of course',
    'Put off? (Medium / Large)',
    'Size? Large',
    '9:00',
    'On it? Large、no olives',
  ])
})
