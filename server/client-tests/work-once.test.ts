import { mkdtempSync, rmSync } from 'node:fs'
import type { ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { getCloudSession } from '@/api/chat/cloud-sessions'
import { followTurn, say } from '../chats/test-device'
import { calling, refused, startTestEndpoint, streamed } from '../model/test-endpoint'
import { startServerAndClient } from '../test-client'
import { kill, startServerProcess } from '../test-process'
import { signInTo, startTestServer } from '../test-server'

const endpoint = await startTestEndpoint({ takesAnyOption: true })
afterAll(() => endpoint.stop())
const model = { url: endpoint.url, key: '', name: 'model' }
const { client } = await startServerAndClient({ model })

const QUESTION = 'Put milk on my list'
const usesTool = calling(['time_now', {}])

const answersIn = (sessionId: string) =>
  client.getSessionSync(sessionId)?.messages.filter(({ content }) => content.endsWith('Fine.'))

/** As the screen does it. */
async function writeOn(sessionId: string): Promise<void> {
  const content = 'And tea?'
  if (!client.isSessionTurnActive(sessionId)) {
    await client.sendChat({ sessionId, content })
    return
  }
  await client.insertFreeChatMessage({ sessionId, content })
  const input = { sessionId, newUserMessage: content }
  const { action, streamId } = await client.evaluateFreeChatInterrupt(input)
  if (action === 'interrupt') await client.discardFreeChatInFlight({ sessionId, streamId })
}

test.each([
  ['the user writes on', true],
  ['the user writes on', false],
  ['the app is left for a moment', false],
  ['the model fails', false],
])(
  'what an agent has done with its tools is not done again when %s (cloud: %s)',
  async (what, cloudChat) => {
    endpoint.requests.length = 0
    endpoint.answers.push(usesTool)
    if (what === 'the model fails') endpoint.answers.push(refused(500, '{}'))
    const goOn = what === 'the model fails' ? () => {} : endpoint.holdNextAnswer()
    const { id: sessionId } = await client.createSession({ cloudChat })
    client.setFocusedCloudSessionId(cloudChat ? sessionId : null)
    await client.sendChat({ sessionId, content: QUESTION })
    await expect.poll(() => endpoint.requests).toHaveLength(2)
    if (what === 'the app is left for a moment') {
      client.background.leave()
      await client.background.comeBack()
    }
    if (what === 'the model fails') {
      await expect.poll(() => client.isSessionTurnActive(sessionId)).toBe(false)
    }

    await writeOn(sessionId)
    goOn()
    await expect.poll(() => answersIn(sessionId)).toHaveLength(1)
    // A reply that is to begin again does so now.
    await delay(100)
    const begun = endpoint.requests.filter(({ messages }) =>
      String(messages.at(-1)?.content).startsWith(QUESTION),
    )
    expect(begun).toHaveLength(1)
  },
)

test('a message whose answer was about to begin when the app was left is answered', async () => {
  const endReply = endpoint.holdNextAnswer()
  const { id: sessionId } = await client.createSession({ cloudChat: false })
  const { streamId } = await client.sendChat({ sessionId, content: 'And milk?' })
  await client.insertFreeChatMessage({ sessionId, content: 'And tea?' })
  const mkdir = vi.spyOn(client.workspaces, 'mkdir').mockImplementation(() => delay(300))
  endReply()
  const running = () => client.turns.streamOf(sessionId)
  await expect.poll(() => running() !== streamId && running(), { interval: 1 }).toBeTruthy()
  client.background.leave()
  await client.background.comeBack()
  mkdir.mockRestore()
  await expect.poll(() => answersIn(sessionId)).toHaveLength(1)
})

/** The model is about to call a tool, and never comes to the end of the call. */
const writesCall = (response: ServerResponse) => {
  const call = { index: 0, id: 'c', function: { name: 'time_now', arguments: '{"z' } }
  const choices = [{ index: 0, delta: { tool_calls: [call] }, finish_reason: null }]
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  response.write(`data: ${JSON.stringify({ choices })}\n\n`)
}

test('a reply that was only writing a call when the app was left begins again', async () => {
  endpoint.answers.push(writesCall)
  const { id: sessionId } = await client.createSession({ cloudChat: false })
  await client.sendChat({ sessionId, content: QUESTION })
  const tools = () => client.getSessionSync(sessionId)?.messages.at(-1)?.toolExecutions
  await expect.poll(tools).toHaveLength(1)
  client.background.leave()
  await client.background.comeBack()
  await expect.poll(() => answersIn(sessionId)).toHaveLength(1)
})

test('a tool that the model names in its text holds the reply while it runs, too', async () => {
  const write =
    '<orbel-tool name="file.write">{"path": "notes/list.md", "content": "milk"}</orbel-tool>'
  endpoint.answers.push(streamed([{ content: write }]))
  const asked = new Promise<string>((resolve) => {
    const stop = client.onPermissionRequest(({ id }) => {
      stop()
      resolve(id)
    })
  })
  const { id: sessionId } = await client.createSession({ cloudChat: false })
  await client.sendChat({ sessionId, content: QUESTION })
  const questionId = await asked
  await writeOn(sessionId)
  await client.respondToPermission(questionId, 'allow')
  await expect.poll(() => answersIn(sessionId)).toHaveLength(2)
  expect(await client.vaultRead('notes/list.md')).toMatchObject({ content: 'milk' })
})

function newStateFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'orbel-work-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}

test('a server that is killed right after a tool has run does not run it again', async () => {
  vi.stubEnv('ORBEL_LLM_URL', endpoint.url)
  vi.stubEnv('ORBEL_LLM_MODEL', 'model')
  const stateFolder = newStateFolder()
  const start = async () => {
    endpoint.requests.length = 0
    const server = await startServerProcess(stateFolder)
    // Each server looks first whether its model is there.
    await expect.poll(() => endpoint.requests).toHaveLength(1)
    return { ...server, device: await signInTo(server) }
  }
  const { child, device } = await start()
  const killed = new Promise((resolve) => {
    // By then, all that came before the tool is written, and nothing more is about to be.
    const later = (response: ServerResponse) => delay(300).then(() => usesTool(response))
    endpoint.answers.push(later, () => resolve(kill(child)))
  })
  const { chatId } = await say(device, QUESTION)
  await killed
  const { messages } = await getCloudSession((await start()).device, chatId)
  expect(messages).toMatchObject([{}, { turnOutcome: 'stopped', toolExecutions: [{}] }])
  vi.unstubAllEnvs()
})

test('a server that ended while a call was being written answers when it is back', async () => {
  // The old reply hears of the end of its model, long after its server's.
  vi.spyOn(console, 'error').mockReturnValue()
  const stateFolder = newStateFolder()
  endpoint.answers.push(writesCall)
  const server = await startTestServer({ stateFolder, model })
  const device = await signInTo(server)
  const { chatId, turn } = await say(device, QUESTION)
  await followTurn(device, turn.turnId, { until: ({ type }) => type === 'tool-input' })
  await server.stop()
  const next = await startTestServer({ stateFolder, model })
  onTestFinished(next.stop)
  const messages = async () =>
    (await getCloudSession({ ...device, webUrl: next.url }, chatId)).messages
  await expect.poll(async () => (await messages())?.at(-1)).toMatchObject({ content: 'Fine.' })
})
