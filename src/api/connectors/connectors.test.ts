import { afterEach, expect, test, vi } from 'vitest'
import { answerFetch, TEST_AUTH } from '../http/fetch.stub'
import { createImConnectorsFacade } from './im-connectors'
import { fetchOrbelLanes, patchOrbelLane } from './orbel-lanes'
import {
  fetchPaperclipConnector,
  fetchPaperclipJoin,
  postPaperclipManualConnect,
  removePaperclipConnector,
} from './paperclip-connector'

afterEach(() => vi.unstubAllGlobals())

const im = createImConnectorsFacade(() => TEST_AUTH)

test('an orbel without connectors has empty places for them', async () => {
  const none = { connector: { status: 'none' } }
  answerFetch([200, { wechat: { enabled: 1 } }], [200, {}], [200, {}], [200, {}], [200, none])
  expect(await im.get('o1')).toEqual({
    wechat: { enabled: true, connector: null },
    feishu: { enabled: false, connector: null, groups: [] },
  })
  expect(await fetchPaperclipConnector(TEST_AUTH, 'o1')).toEqual({ connector: null, events: [] })
  expect(await fetchPaperclipJoin(TEST_AUTH, 'o1')).toEqual({ status: 'none', connector: null })
  expect(await fetchOrbelLanes(TEST_AUTH, 'o1')).toEqual([])
  expect(await fetchPaperclipConnector(TEST_AUTH, 'o1')).toEqual({ connector: null, events: [] })
})

test('what a server leaves empty or fills oddly counts as absent', async () => {
  const connector = { status: 'active', capabilities: null, lastError: null, bindCode: {} }
  const groups = [null, { chatId: 'g1', level: 'shout' }]
  answerFetch(
    [200, { wechat: { connector: 7 }, feishu: { enabled: true, connector, groups } }],
    [
      200,
      {
        connector: { id: 'c1', status: 'active', usage: null, allowedRequesterIds: null },
        events: [{}, { id: 'e1', summary: null }],
      },
    ],
  )
  expect(await im.get('o1')).toEqual({
    wechat: { enabled: false, connector: null },
    feishu: {
      enabled: true,
      connector: { status: 'active', capabilities: { vault: 'off' }, ownerBound: false },
      groups: [{ chatId: 'g1', enabled: false }],
    },
  })
  expect(await fetchPaperclipConnector(TEST_AUTH, 'o1')).toEqual({
    connector: { id: 'c1', status: 'active' },
    events: [{ id: 'e1', createdAt: '', kind: '', summary: '' }],
  })
})

test('each request goes to its own place under the orbel', async () => {
  const sent = answerFetch(
    [200, { login: { id: 'l1', status: 'wait' } }],
    [200, { groups: [] }],
    [204],
    [200, { lane: { id: 'a/b' } }],
  )
  await im.pollWechat('o1', 'l/1')
  await im.updateFeishuGroup('o1', 'g/1', { level: null })
  await im.disconnect('o1', 'feishu')
  await patchOrbelLane(TEST_AUTH, 'o1', 'a/b', { modelId: null })
  expect(sent.map(({ method, path }) => `${method} ${path.split('/orbels/o1')[1]}`)).toEqual([
    'GET /im/wechat/login/l%2F1',
    'PATCH /im/feishu/groups/g%2F1',
    'DELETE /im/feishu',
    'PATCH /lanes/a%2Fb',
  ])
})

test.each([
  [() => im.connectFeishu('o1', 'id', 'secret'), {}, 'Invalid Feishu connect response.'],
  [() => im.updateFeishuGroup('o1', 'g1', {}), { groups: {} }, 'Invalid Feishu group response.'],
  [
    () => postPaperclipManualConnect(TEST_AUTH, 'o1', { baseUrl: 'https://a', apiKey: 'k' }),
    { connector: { id: 'c1' }, inboundToken: 7 },
    'Invalid Paperclip manual connect response.',
  ],
])('refuses an answer without what it should hold', async (call, answer, message) => {
  answerFetch([200, answer])
  await expect(call()).rejects.toMatchObject({ name: 'CloudOrbelApiError', status: 0, message })
})

test('tells plainly what broke', async () => {
  answerFetch(new TypeError('Connection refused'))
  const removal = removePaperclipConnector(TEST_AUTH, 'o1')
  await expect(removal).rejects.toMatchObject({ message: 'Connection refused', status: 0 })

  const sent = answerFetch()
  const signedOut = createImConnectorsFacade(() => {
    throw new Error('Sign in first')
  })
  await expect(signedOut.get('o1')).rejects.toThrow('Sign in first')
  expect(sent).toEqual([])
})
