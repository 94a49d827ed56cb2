import { afterAll, expect, test } from 'vitest'
import { createCloudSession, getCloudSession, patchCloudSession } from '@/api/chat/cloud-sessions'
import {
  cancelCloudTurn,
  postFreeChatInsert,
  postFreeChatInterrupt,
  submitCloudTurn,
} from '@/api/chat/cloud-turns'
import { startTestEndpoint } from '../model/test-endpoint'
import { signInTo, startTestServer } from '../test-server'

const endpoint = await startTestEndpoint()
const server = await startTestServer({ model: { url: endpoint.url, key: '', name: 'model' } })
const device = await signInTo(server)
afterAll(async () => {
  await server.stop()
  endpoint.stop()
})

async function begin(text: string) {
  const { id } = await createCloudSession(device)
  await patchCloudSession(device, id, { freeChat: true })
  const { turnId } = await submitCloudTurn(device, id, text)
  return {
    turnId,
    write: (text: string) => postFreeChatInsert(device, id, text),
    /** Devices ask a moment after each message. */
    judge: (text: string) => postFreeChatInterrupt(device, id, text),
    activeTurn: async () => (await getCloudSession(device, id)).activeTurn?.turnId,
    /** What has an answer to read, in the order of the answers. */
    async answered() {
      const { messages } = await getCloudSession(device, id)
      return messages
        .filter(({ turnOutcome, content }) => turnOutcome === 'complete' && content)
        .map((reply) => messages.find((asked) => reply.replyToMessageIds?.includes(asked.id)))
        .map((asked) => asked?.content)
    },
  }
}

test('a reply that made way before its first word is written after all, and knows what for', async () => {
  endpoint.holdNextAnswer()
  const { write, judge, answered } = await begin('Delete my drafts')
  await write('But keep the recipe')
  expect(await judge('But keep the recipe')).toMatchObject({ interrupted: true })
  await expect.poll(answered).toEqual(['Delete my drafts', 'But keep the recipe'])
  const questions = endpoint.requests.map(({ messages }) => String(messages.at(-1)?.content))
  expect(questions.filter((text) => text.startsWith('Delete my drafts'))).toEqual([
    expect.not.stringContaining('recipe'),
    expect.stringContaining('But keep the recipe'),
  ])
})

test('a reply is ended neither by the message that it answers nor by a late stop of the one before', async () => {
  const endFirst = endpoint.holdNextAnswer()
  const endSecond = endpoint.holdNextAnswer()
  const { turnId, write, judge, activeTurn, answered } = await begin('How do I make coffee?')
  await write('And tea?')
  endFirst()
  await expect.poll(answered).toHaveLength(1)
  await expect.poll(activeTurn).toBeTruthy()
  const second = await activeTurn()

  expect(await judge('And tea?')).toMatchObject({
    interrupted: false,
    interrupt: { action: 'continue' },
  })
  await cancelCloudTurn(device, turnId)
  expect(await activeTurn()).toBe(second)
  endSecond()
  await expect.poll(answered).toEqual(['How do I make coffee?', 'And tea?'])
})

test('a reply that was told to stop does not begin again', async () => {
  endpoint.holdNextAnswer()
  const { write, judge, answered, activeTurn } = await begin('How do I make coffee?')
  await write('Stop!')
  expect(await judge('Stop!')).toMatchObject({ interrupted: true })
  await expect.poll(answered).toEqual(['Stop!'])
  expect(await activeTurn()).toBeUndefined()
})

test('only thanks and emoji go without an answer', async () => {
  const letGo = endpoint.holdNextAnswer()
  const { write, answered } = await begin('How do I make coffee?')
  for (const text of ['Thanks!', 'B', '👍🏽', '几点', '谢谢你', '?', 'ok', '❤️', '5'])
    await write(text)
  letGo()
  await expect.poll(answered).toEqual(['How do I make coffee?', 'B', '几点', '?', 'ok', '5'])
})
