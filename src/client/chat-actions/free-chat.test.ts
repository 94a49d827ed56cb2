import { expect, onTestFinished, test, vi } from 'vitest'
import { findContinuableReply } from '@/engine/reply/reply-continuation'
import { saveReasoningEffort } from '@/foundation/models/reasoning-effort'
import type { ChatMessage } from '@/foundation/records/chat-records'
import { newChatSession } from '../chats/new-session'
import { openTestOwners } from '../test-owners'
import type { SendChatOptions, SendChatRequest, SendChatResult } from '../turns/send-chat'
import { openFreeChat } from './free-chat'
import { freeChatDebt } from './free-chat-debt'

const user = (id: string): ChatMessage => ({ id, role: 'user', content: id, createdAt: '' })

async function hold(...messages: ChatMessage[]) {
  const chat = newChatSession({ id: 'chat', messages })
  const owners = await openTestOwners(chat)
  const freeChat = openFreeChat({ ...owners, answerNext: (chatId) => debt.repayNext(chatId) })
  /** Which messages new replies were started for. */
  const repaid: (string[] | undefined)[] = []
  const requests: SendChatRequest[] = []
  const debt = freeChatDebt({
    ...owners,
    freeChat,
    async sendChat(request, options: SendChatOptions = {}) {
      requests.push(request)
      repaid.push(options.repayReplyToIds)
      return {} as SendChatResult
    },
    async stopChat({ reason }) {
      const turn = owners.turns.localTurnOf('chat')
      if (turn) owners.turns.endLocal(turn)
      owners.chats.changeMessage('chat', 'r', { turnOutcome: reason })
      return true
    },
  })
  return { ...owners, chat, repaid, requests, debt, ...freeChat.members, ...debt.members }
}

test('a reply given up for a newer message is begun anew when its turn has ended', async () => {
  const reply = { ...user('r'), role: 'assistant', content: '<think>Hm' } as const
  const newUserMessage = 'I meant tea, not coffee'
  const followUp = { ...user('b'), content: newUserMessage }
  const rows = [user('a'), { ...reply, replyToMessageIds: ['a'] }, followUp]
  const { turns, repaid, debt, ...chat } = await hold(...rows)
  turns.beginLocal('chat', 's')
  const decision = await chat.evaluateFreeChatInterrupt({ sessionId: 'chat', newUserMessage })
  expect(decision).toMatchObject({ action: 'interrupt', phase: 'thinking' })
  await chat.discardFreeChatInFlight({ sessionId: 'chat' })
  debt.repayNext('chat')
  await expect.poll(() => repaid).toEqual([['a']])
})

/** Takes the user some seconds. */
function readQuestion(): void {
  vi.setSystemTime(Date.now() + 3000)
  onTestFinished(() => void vi.useRealTimers())
}

test('what is written while an agent waits for an answer is the answer, and needs no other reply', async () => {
  const reply: ChatMessage = { ...user('r'), role: 'assistant', replyToMessageIds: ['a'] }
  const { turns, chats, askUserStore, repaid, debt, ...chat } = await hold(user('a'), reply)
  const turn = turns.beginLocal('chat', 's')
  const question = { id: 'cost', prompt: 'How much may it cost?', options: [] }
  const { promise } = askUserStore.requestAnswers('chat', [
    { ...question, allowMultiple: false, allowOther: false },
  ])
  readQuestion()
  await chat.insertFreeChatMessage({ sessionId: 'chat', content: 'About 35' })
  expect((await promise).answers).toEqual([
    { questionId: 'cost', selectedOptionIds: [], otherText: 'About 35' },
  ])
  // A reply that is cut off now can go on only as the last message.
  expect(chats.get('chat')?.messages.map(({ content }) => content)).toEqual(['a', 'About 35', 'r'])
  chats.changeMessage('chat', 'r', { turnOutcome: 'complete' })
  if (turn) turns.endLocal(turn)
  debt.repayNext('chat')
  expect(repaid).toEqual([])
})

test('who says thanks or "stop" while an agent waits gives no answer, but may end the reply', async () => {
  const reply: ChatMessage = { ...user('r'), role: 'assistant', replyToMessageIds: ['a'] }
  const { turns, askUserStore, ...chat } = await hold(user('a'), reply)
  turns.beginLocal('chat', 's')
  askUserStore.requestAnswers('chat', [])
  readQuestion()
  await chat.insertFreeChatMessage({ sessionId: 'chat', content: '谢谢！' })
  await chat.insertFreeChatMessage({ sessionId: 'chat', content: 'Stop' })
  const said = { sessionId: 'chat', newUserMessage: 'Stop' }
  expect(await chat.evaluateFreeChatInterrupt(said)).toMatchObject({ action: 'interrupt' })
  expect(askUserStore.getSummary().pendingRequests).toHaveLength(1)
})

test('a message that was written before an agent asked is no answer', async () => {
  const reply: ChatMessage = { ...user('r'), role: 'assistant', replyToMessageIds: ['a'] }
  const { turns, askUserStore, ...chat } = await hold(user('a'), reply)
  turns.beginLocal('chat', 's')
  const isWritten = chat.insertFreeChatMessage({ sessionId: 'chat', content: 'And be quick' })
  askUserStore.requestAnswers('chat', [])
  await isWritten
  await chat.insertFreeChatMessage({ sessionId: 'chat', content: 'Please' })
  expect(askUserStore.getSummary().pendingRequests).toHaveLength(1)
})

test('a message ends only a reply that ran when it was written', async () => {
  const reply = (id: string, to: string): ChatMessage => ({
    ...user(id),
    role: 'assistant',
    content: '',
    replyToMessageIds: [to],
  })
  const first = { ...reply('r1', 'a'), content: 'Tea', turnOutcome: 'complete' } as const
  const { turns, ...chat } = await hold(user('a'), first, user('b'), reply('r', 'b'))
  turns.beginLocal('chat', 's2')
  const ask = (newUserMessage: string) =>
    chat.evaluateFreeChatInterrupt({ sessionId: 'chat', newUserMessage })
  expect(await ask('b')).toMatchObject({ action: 'continue' })

  await chat.insertFreeChatMessage({ sessionId: 'chat', content: 'And milk?' })
  expect(await ask('And milk?')).toMatchObject({ action: 'interrupt', streamId: 's2' })
  await chat.insertFreeChatMessage({ sessionId: 'chat', content: 'And sugar?' })
  expect(await ask('And sugar?')).toMatchObject({ action: 'continue' })
  // The reply that the question was about has ended meanwhile.
  await chat.discardFreeChatInFlight({ sessionId: 'chat', streamId: 's1' })
  expect(turns.streamOf('chat')).toBe('s2')
  await chat.discardFreeChatInFlight({ sessionId: 'chat', streamId: 's2' })
  expect(turns.streamOf('chat')).toBeUndefined()
})

test('a message is answered though the reply ended while it was being kept', async () => {
  const reply = { ...user('r'), role: 'assistant', turnOutcome: 'complete' } as const
  const { turns, repaid, debt, ...chat } = await hold(user('a'), reply)
  const token = turns.beginLocal('chat', 's')
  const input = { sessionId: 'chat', content: 'And milk?' }
  const whenKept = Promise.resolve().then(() => {
    if (token && turns.endLocal(token)) debt.repayNext('chat')
  })
  const { messages } = await chat.insertFreeChatMessage({ ...input, whenKept })
  await expect.poll(() => repaid).toEqual([[messages.at(-1)?.id]])
})

test('an answer can be asked for by hand', async () => {
  const { turns, repaid, ...chat } = await hold(user('a'), user('b'), user('c'))
  await chat.repayFreeChat({ sessionId: 'chat', mergeAllDebt: true })
  await chat.repayFreeChat({ sessionId: 'chat', replyToMessageIds: ['c', 'gone'] })
  expect(repaid).toEqual([['a', 'b', 'c'], ['c']])
  await expect(
    chat.repayFreeChat({ sessionId: 'chat', replyToMessageIds: ['gone'] }),
  ).rejects.toThrow('No free-chat reply debt to repay.')
  turns.beginLocal('chat', 's')
  await expect(chat.repayFreeChat({ sessionId: 'chat' })).rejects.toThrow('already in progress')
})

test('a message goes into a running chat only where free chat is on', async () => {
  const input = { sessionId: 'chat', content: ' Also ', modelId: 'm1' }
  const { settings, chats, ...chat } = await hold()
  await settings.members.setChatSettings({ freeChatDefault: false })
  await expect(chat.insertFreeChatMessage(input)).rejects.toThrow('Free-chat mode is not enabled')
  expect(chats.require('chat').messages).toEqual([])

  await settings.members.setChatSettings({ freeChatDefault: true })
  const told = vi.fn()
  chats.onChange(told)
  await expect(chat.insertFreeChatMessage({ ...input, content: ' ' })).rejects.toThrow(
    'A message is required.',
  )
  const detail = await chat.insertFreeChatMessage(input)
  expect(detail).toMatchObject({ freeChat: true, modelId: 'm1', messages: [{ content: ' Also ' }] })
  expect(told).toHaveBeenCalled()
})

test('what the last run left unheard is answered when its chat is opened, and nothing older', async () => {
  const answerTo = (id: string, turnOutcome: ChatMessage['turnOutcome']): ChatMessage => ({
    ...{ ...user(`re-${id}`), role: 'assistant', replyToMessageIds: [id], turnOutcome },
    finishTime: 'now',
  })
  const rows = [user('failed'), answerTo('failed', 'error'), user('a'), answerTo('a', 'complete')]
  const { chat, chats, repaid, debt } = await hold(...rows, user('b'), user('c'))
  debt.answerUnheard(chat)
  for (const id of ['b', 'c']) {
    await expect.poll(() => repaid.at(-1)).toEqual([id])
    chats.change(chat, { messages: [...chat.messages, answerTo(id, 'complete')] })
    debt.repayNext('chat')
  }
  // From the user's next message on, the failed one is tried again, as ever.
  expect(repaid).toHaveLength(2)
  debt.repayNext('chat')
  await expect.poll(() => repaid.at(-1)).toEqual(['failed'])
})

test('what was cut off each time waits for others, or for the user to have it go on', async () => {
  const replyTo = (
    id: string,
    turnOutcome: ChatMessage['turnOutcome'],
    content = '',
  ): ChatMessage => ({
    ...{ ...user(`re-${id}`), role: 'assistant', content, turnOutcome },
    replyToMessageIds: [id],
  })
  const tries = Array<ChatMessage>(3).fill(replyTo('a', 'interrupted'))
  const { chat, chats, repaid, debt } = await hold(user('a'), ...tries, user('b'))
  debt.answerUnheard(chat)
  await expect.poll(() => repaid).toEqual([['b']])
  chats.change(chat, { messages: [...chat.messages, replyTo('b', 'complete', 'Yes')] })
  debt.repayNext('chat')
  await expect.poll(() => repaid).toEqual([['b'], ['a']])

  chats.change(chat, { messages: [user('a'), ...tries] })
  debt.answerUnheard(chat)
  expect(findContinuableReply(chat.messages)).toBeDefined()
  expect(repaid).toHaveLength(2)
})

test('the model that the user has picked answers late, thinking as hard as it was told to', async () => {
  const { account, chat, requests, debt } = await hold(user('a'))
  chat.modelId = 'online:deep'
  const capabilities = {
    ...{ supportsReasoning: true, reasoningEfforts: ['low', 'high'] },
    defaultReasoningEffort: 'low',
  }
  account.offerModels([{ name: 'online:deep', multiplier: 1, capabilities }])
  saveReasoningEffort('online:deep', 'high')
  debt.answerUnheard(chat)
  await expect
    .poll(() => requests)
    .toMatchObject([{ modelId: 'online:deep', reasoningEffort: 'high' }])
})

test('a question whose reply was cut off in silence is answered without free chat, too', async () => {
  const reply = {
    ...user('r'),
    role: 'assistant',
    content: '',
    turnOutcome: 'interrupted',
  } as const
  const { settings, chat, repaid, debt } = await hold(user('a'), reply)
  await settings.members.setChatSettings({ freeChatDefault: false })
  debt.answerUnheard(chat)
  await expect.poll(() => repaid).toEqual([['a']])
})
