import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { createImConnectorsFacade } from '@/api/connectors/im-connectors'
import { fetchOrbelLanes } from '@/api/connectors/orbel-lanes'
import {
  fetchPaperclipConnector,
  fetchPaperclipJoin,
  fetchPaperclipProvision,
  patchPaperclipSettings,
  postPaperclipJoin,
  postPaperclipManualConnect,
  postPaperclipProvision,
  postPaperclipTest,
  postPaperclipTokenRotation,
  putPaperclipProvision,
  removePaperclipConnector,
} from '@/api/connectors/paperclip-connector'
import { fetchAllCloudOrbels } from '@/api/orbels/cloud-orbels'
import type { ChatMessage } from '@/foundation/records/chat-records'
import type { OrbelServer } from '../orbel-server'
import { type SignedInDevice, signInTo, startTestServer } from '../test-server'

let server: OrbelServer
let phone: SignedInDevice
/** Of the orbel. */
let id: string
/** Of the other side. */
let page: string
const messengers = createImConnectorsFacade(() => phone)
// Each try of a test begins with a new server: what the last one has left there would fail it.
beforeEach(async () => {
  server = await startTestServer()
  phone = await signInTo(server)
  id = (await fetchAllCloudOrbels(phone)).find(({ name }) => name === 'Ada')!.id
  page = await otherSide()
  return server.stop
})

/** The page of the other side; its address is what the connections lead to. */
async function otherSide(): Promise<string> {
  await postPaperclipProvision(phone, id, { baseUrl: server.url })
  const { connector } = await fetchPaperclipConnector(phone, id)
  await removePaperclipConnector(phone, id)
  return connector!.provision!.approvalUrl!
}

async function play(role: string, act: string, text = ''): Promise<string> {
  const answer = await fetch(page, {
    method: 'POST',
    body: new URLSearchParams({ role, act, text }),
  })
  return answer.text()
}

test('WeChat is bound on the phone, and the app hears of each step when it happens', async () => {
  const login = await messengers.startWechat(id)
  expect(login).toMatchObject({ status: 'wait', qrSvg: expect.stringContaining('<svg') })
  const scanned = messengers.pollWechat(id, login.id)
  await play('wechat', 'scan')
  expect(await scanned).toMatchObject({ status: 'scanned' })

  const shown = await play('wechat', 'digits')
  expect(await messengers.pollWechat(id, login.id)).toMatchObject({ status: 'need_verify' })
  expect(await messengers.submitWechatCode(id, login.id, '1')).toMatchObject({
    status: 'need_verify',
    error: expect.any(String),
  })
  const [, digits = ''] = /<b>(\d+)<\/b>/.exec(shown) ?? []
  expect(await messengers.submitWechatCode(id, login.id, digits)).toMatchObject({
    status: 'confirmed',
  })

  await play('wechat', 'write', '/play think')
  const wechat = async () => (await messengers.get(id)).wechat.connector
  await expect.poll(async () => (await wechat())?.lastOutboundAt).toBeTruthy()
  const { data } = await phone.send('GET', `/api/chat/sessions/${(await wechat())!.sessionId}`)
  expect(data).toMatchObject({ messages: [{ role: 'user' }, { role: 'assistant' }] })
  await messengers.disconnect(id, 'wechat')
  expect(await wechat()).toBeNull()
})

test('digits that come too late make nobody the owner', async () => {
  const { bindCode = '' } = await messengers.connectFeishu(id, 'cli_late', 'secret')
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 11 * 60_000 })
  onTestFinished(() => void vi.useRealTimers())
  await play('feishu', 'write', bindCode)
  expect((await messengers.get(id)).feishu.connector).toMatchObject({ ownerBound: false })
})

test('whoever sends the digits to the Feishu bot owns it', async () => {
  await expect(messengers.connectFeishu(id, 'nonsense', 'x')).rejects.toThrow('App ID')
  const { bindCode = '' } = await messengers.connectFeishu(id, 'cli_a1', 'secret')
  await play('feishu', 'write', '000')
  const unbound = (await messengers.get(id)).feishu.connector
  expect(unbound).toMatchObject({ ownerBound: false })
  // The orbel has not heard the stranger.
  expect(unbound).not.toHaveProperty('lastInboundAt')
  await play('feishu', 'write', bindCode)
  await play('feishu', 'group', 'Neighbours')
  const { connector, groups } = (await messengers.get(id)).feishu
  expect(connector).toMatchObject({ ownerBound: true, connectedAt: expect.any(String) })
  expect(JSON.stringify(connector)).not.toContain('secret')
  const [group] = groups
  expect(await messengers.updateFeishuGroup(id, group!.chatId, { level: 'proactive' })).toEqual([
    { ...group, level: 'proactive' },
  ])
})

test('all that is written to an orbel while it replies gets answers of its own', async () => {
  const { bindCode = '' } = await messengers.connectFeishu(id, 'cli_a1', 'secret')
  for (const text of [bindCode, '/play ask']) await play('feishu', 'write', text)
  const chat = `/api/chat/sessions/${(await messengers.get(id)).feishu.connector!.sessionId}`
  const replies = async () => {
    const { data } = await phone.send('GET', chat)
    return (data as { messages: ChatMessage[] }).messages.filter(({ role }) => role === 'assistant')
  }
  const isAsked = async () => (await replies())[0]?.interactions !== undefined
  await expect.poll(isAsked).toBe(true)
  for (const text of ['Hello', 'Anybody?']) await play('feishu', 'write', text)
  const still = { content: expect.stringMatching(/^I am still/), turnOutcome: 'complete' }
  await expect.poll(replies).toMatchObject([{ turnOutcome: 'complete' }, still, still])
})

test('an orbel hears a group only where both switches are on', async () => {
  await messengers.connectFeishu(id, 'cli_a1', 'secret')
  const speak = async () => {
    await play('feishu', 'group', 'Neighbours')
    const [group] = (await messengers.get(id)).feishu.groups
    return group!
  }
  const { chatId, ...unheard } = await speak()
  expect(unheard).toEqual({ name: 'Neighbours', enabled: true, lastMessageAt: expect.any(String) })

  await messengers.setCapabilities(id, 'feishu', { groups: true })
  const { sessionId } = await speak()
  const heard = async () => {
    const { data } = await phone.send('GET', `/api/chat/sessions/${sessionId}`)
    return (data as { messages: { role: string }[] }).messages.map(({ role }) => role)
  }
  await expect.poll(heard).toEqual(['user', 'assistant'])

  await messengers.updateFeishuGroup(id, chatId, { enabled: false })
  await speak()
  expect(await heard()).toEqual(['user', 'assistant'])
})

test('an orbel is let into Paperclip by approval, and wakes within the limits', async () => {
  await postPaperclipProvision(phone, id, { baseUrl: server.url })
  expect(await fetchPaperclipProvision(phone, id)).toMatchObject({ status: 'pending' })
  await play('paperclip', 'approved')
  const { companies } = await fetchPaperclipProvision(phone, id)
  const company = { companyId: companies[0]!.id, agentName: 'Ada' }
  expect(await putPaperclipProvision(phone, id, company)).toMatchObject({ status: 'active' })

  const limited = await patchPaperclipSettings(phone, id, { dailyWakeLimit: 1 })
  expect(limited.boundaries).toContainEqual(
    expect.objectContaining({ key: 'dailyWakes', params: { n: 1 } }),
  )
  await expect(patchPaperclipSettings(phone, id, { dailyWakeLimit: 999 })).rejects.toMatchObject({
    status: 400,
  })
  await play('paperclip', 'wake', 'Bake more bread')
  await play('paperclip', 'wake', 'Bake less bread')
  const { connector, events } = await fetchPaperclipConnector(phone, id)
  expect(connector?.usage).toMatchObject({ wakesToday: 1 })
  expect(events.map(({ kind }) => kind)).toEqual(['wake_rejected', 'wake', 'connected'])
  expect(await fetchOrbelLanes(phone, id)).toMatchObject([{ title: 'Bake more bread' }])

  await play('paperclip', 'toggle')
  await expect(postPaperclipTest(phone, id)).rejects.toThrow('did not answer')
  await removePaperclipConnector(phone, id)
})

test('Paperclip wakes an orbel only with a token that holds', async () => {
  const key = { baseUrl: server.url, apiKey: 'pcp_secret_1234' }
  const { connector, inboundToken } = await postPaperclipManualConnect(phone, id, key)
  expect(connector).toMatchObject({ apiKeyHint: '1234', inboundTokenHint: inboundToken.slice(-4) })
  const heartbeat = async (token: string) => {
    const headers = { authorization: `Bearer ${token}` }
    const body = JSON.stringify({ issue: 'Print the menu' })
    return (await fetch(connector.webhookUrl!, { method: 'POST', headers, body })).status
  }
  expect([await heartbeat('guess'), await heartbeat(inboundToken)]).toEqual([401, 200])
  const renewed = await postPaperclipTokenRotation(phone, id)
  expect(await heartbeat(inboundToken)).toBe(200)
  expect(await heartbeat(renewed.inboundToken)).toBe(200)
  expect(await heartbeat(inboundToken)).toBe(401)
  await removePaperclipConnector(phone, id)
})

test('a request to join ends with the answer of the board', async () => {
  const ask = () => postPaperclipJoin(phone, id, { inviteUrl: `${server.url}/invite/abc` })
  await expect(
    postPaperclipJoin(phone, id, { inviteUrl: 'http://paperclip.example/invite/abc' }),
  ).rejects.toThrow('https://')
  await ask()
  expect(await fetchPaperclipJoin(phone, id)).toMatchObject({ status: 'pending' })
  await play('paperclip', 'rejected')
  expect(await fetchPaperclipJoin(phone, id)).toEqual({ status: 'rejected', connector: null })
  await ask()
  await play('paperclip', 'approved')
  expect(await fetchPaperclipJoin(phone, id)).toMatchObject({ connector: { status: 'active' } })
})
