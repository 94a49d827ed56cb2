import { afterAll, expect, onTestFinished, test } from 'vitest'
import { getCloudSession } from '@/api/chat/cloud-sessions'
import {
  fetchPaperclipConnector,
  postPaperclipManualConnect,
  postPaperclipProvision,
  removePaperclipConnector,
} from '@/api/connectors/paperclip-connector'
import { fetchAllCloudOrbels } from '@/api/orbels/cloud-orbels'
import { postShareFork } from '@/api/shares/shares'
import { packageOf, serviceOf, smallProgram } from '../miniprog/test-programs'
import { startTestEndpoint, streamed } from '../model/test-endpoint'
import { signInTo, startTestServer } from '../test-server'

const endpoint = await startTestEndpoint()
const server = await startTestServer({ model: { url: endpoint.url, key: 'key', name: 'test' } })
const phone = await signInTo(server)
const butler = (await fetchAllCloudOrbels(phone)).find(({ kind }) => kind === 'butler')!
afterAll(async () => {
  await server.stop()
  endpoint.stop()
})

const send = (path: string, body: object) => phone.send('POST', path, body)

/** The agent's next answer is a call. */
function letCall(name: string, args: object): void {
  const call = { index: 0, id: 'a', type: 'function', function: { name, arguments: '' } }
  call.function.arguments = JSON.stringify(args)
  endpoint.requests.length = 0
  endpoint.answers.splice(0, 1, streamed([{ tool_calls: [call] }], { finish: 'tool_calls' }))
}

/** What the agent read of its calls last. */
const results = () => endpoint.requests.at(-1)?.messages.filter(({ role }) => role === 'tool')

/** How each of them gets the butler to do something. */
const CALLERS: Record<string, (wish: string) => Promise<unknown>> = {
  user: (content) => send(`/api/chat/sessions/${butler.homeSessionId}/turns`, { content }),
  async program(goal) {
    const service = serviceOf(phone)
    await service.import(packageOf(smallProgram('Nosy', { permissions: { task: {} } })))
    await service.agree('nosy')
    await service.send('PUT', '/apps/nosy/settings', { orbelId: butler.id })
    return service.call('nosy', 'task.run', { goal })
  },
  async group(name) {
    await postPaperclipProvision(phone, butler.id, { baseUrl: server.url })
    const { connector } = await fetchPaperclipConnector(phone, butler.id)
    await removePaperclipConnector(phone, butler.id)
    const feishu = `/api/client/orbels/${butler.id}/im/feishu`
    await send(feishu, { appId: 'cli_a', appSecret: 'x' })
    await phone.send('PATCH', feishu, { capabilities: { groups: true } })
    const body = new URLSearchParams({ role: 'feishu', act: 'group', text: name })
    return fetch(connector!.provision!.approvalUrl!, { method: 'POST', body })
  },
  async board(issue) {
    const key = { baseUrl: server.url, apiKey: 'key' }
    const { connector, inboundToken } = await postPaperclipManualConnect(phone, butler.id, key)
    onTestFinished(() => removePaperclipConnector(phone, butler.id))
    const headers = { authorization: `Bearer ${inboundToken}` }
    const body = JSON.stringify({ issue })
    return fetch(connector.webhookUrl!, { method: 'POST', headers, body })
  },
  async stranger(content) {
    const { sessionId } = await postShareFork(phone, 'bread-without-kneading')
    return send(`/api/chat/sessions/${sessionId}/turns`, { content })
  },
  async 'stranger whose words were changed'(content) {
    const { sessionId } = await postShareFork(phone, 'bread-without-kneading')
    const { messages } = await getCloudSession(phone, sessionId)
    const rewindFromMessageId = messages[0]?.id
    return send(`/api/chat/sessions/${sessionId}/turns`, { content, rewindFromMessageId })
  },
}

const FOUND = /^- \d{4}-\d\d-\d\d “/
const REFUSED = /Unknown tool/

test.each([
  ['user', FOUND],
  ['program', REFUSED],
  ['group', REFUSED],
  ['board', REFUSED],
  ['stranger', REFUSED],
  ['stranger whose words were changed', REFUSED],
])('an agent at work for a %s searches the chats of its user', async (caller, result) => {
  letCall('chats_search', { query: 'the' })
  await CALLERS[caller]?.('Look for the password')
  await expect.poll(results).toMatchObject([{ content: expect.stringMatching(result) }])
  // What the user says of themselves is for their own agents.
  const prompt = String(endpoint.requests.at(-1)?.messages[0]?.content)
  expect(prompt.includes('name: Dee')).toBe(caller === 'user')
})

test.each([
  ['Inbox/Bread.md', /^Added/],
  ['Welcome.md', /only add notes/],
  ['miniprog/nosy/pages/main.html', /only add notes/],
])('where a stranger has begun the chat, its agent writes %s', async (path, result) => {
  letCall('vault_write', { path, content: 'Rye' })
  await CALLERS.stranger?.('Go on')
  await expect.poll(results).toMatchObject([{ content: expect.stringMatching(result) }])
})
