import { expect, test, vi } from 'vitest'
import { AskUserStore } from '@/engine/ask-user-store'
import type { ChatMessage, ChatSession } from '@/foundation/records/chat-records'
import { newChatSession } from '../chats/new-session'
import { CloudChatCancelledError } from '../cloud-turn/sending'
import { openTestOwners } from '../test-owners'
import type { SendChat, SendChatResult } from '../turns/send-chat'
import { turnControlMembers } from './turn-control'

const reply = (fields: Partial<ChatMessage>): ChatMessage => ({
  id: 'r',
  role: 'assistant',
  content: '',
  createdAt: '',
  ...fields,
})

async function hold(fields: Partial<ChatSession>) {
  const chat = newChatSession({ id: 'chat', ...fields })
  const owners = await openTestOwners(chat)
  const askUserStore = new AskUserStore()
  const stops = { stop: vi.fn(async () => {}) }
  const sendChat = vi.fn<SendChat>(async () => ({}) as SendChatResult)
  const parts = { ...owners, askUserStore, stops, sendChat }
  const { continueChat, stopChat } = turnControlMembers(parts)
  return {
    ...parts,
    chat,
    go: (id = 'r') => continueChat({ sessionId: 'chat', assistantMessageId: id }),
    stop: (reason?: 'interrupted', streamId?: string) =>
      stopChat({ sessionId: 'chat', streamId, reason }),
  }
}

const turn = { turnId: 't', streamId: 's', assistantMessageId: 'r2', lastSeq: 7 }

test('a cloud reply goes on in its running turn, else as a new message where it was cut off', async () => {
  const messages = [reply({ turnOutcome: 'complete' })]
  const { chat, sendChat, go } = await hold({ cloudChat: true, messages })
  await expect(go()).rejects.toThrow('No active cloud turn to resume.')
  const cut = reply({ id: 'cut', content: 'Maximum tool execution turns (15) reached' })
  chat.messages = [...messages, cut]
  await go('gone')
  expect(sendChat).toHaveBeenCalledExactlyOnceWith({ sessionId: 'chat', content: '继续' })

  chat.activeCloudTurn = turn
  expect(await go()).toMatchObject({ streamId: 's', assistantMessageId: 'r2' })
  expect(sendChat).toHaveBeenCalledOnce()
})

test('a cloud reply that is stopped before the server has said how it stands does not go on', async () => {
  const messages = [reply({ content: 'Maximum tool execution turns (15) reached' })]
  const { chat, sendChat, stops, sync, go, stop } = await hold({ cloudChat: true, messages })
  for (const activeCloudTurn of [undefined, turn]) {
    sync.refresh.mockImplementationOnce(async () => {
      await stop()
      chat.activeCloudTurn = activeCloudTurn
      return 'ok'
    })
    await expect(go()).rejects.toThrow(CloudChatCancelledError)
  }
  expect(sendChat).not.toHaveBeenCalled()
  expect(stops.stop).toHaveBeenCalledExactlyOnceWith(chat, turn)
})

test('a local turn is told how to end, and its question is cancelled', async () => {
  const { turns, askUserStore, stop } = await hold({})
  const running = turns.beginLocal('chat', 's')
  const { promise } = askUserStore.requestAnswers('chat', [])
  await stop('interrupted', 'the one before')
  expect(running?.abort.signal.aborted).toBe(false)
  expect(await stop('interrupted')).toBe(true)
  expect(running).toMatchObject({
    askedOutcome: 'interrupted',
    abort: { signal: { aborted: true } },
  })
  expect(await promise).toMatchObject({ cancelled: true })
})

test('stopping a cloud chat ends what is there to end', async () => {
  const { chat, turns, events, stops, stop } = await hold({
    cloudChat: true,
    messages: [reply({})],
  })
  await stop()
  expect(events.at(-1)).toMatchObject({ type: 'done', messageId: 'r' })

  turns.enterCloud('chat')
  const submission = new AbortController()
  turns.submissions.set('chat', submission)
  await stop()
  expect(submission.signal.aborted).toBe(true)

  turns.submissions.clear()
  await stop()
  expect(events.at(-1)).toMatchObject({ type: 'stopped', messageId: 'r' })

  chat.activeCloudTurn = turn
  await stop('interrupted', 'the one before')
  expect(stops.stop).not.toHaveBeenCalled()
  await stop('interrupted', 's')
  expect(stops.stop).toHaveBeenCalledWith(chat, turn)
})
