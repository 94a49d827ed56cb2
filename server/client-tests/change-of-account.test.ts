import { setTimeout as delay } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { getHost } from '@/platform/host'
import { trafficCounter } from '@/vault/status/traffic-counter'
import type { OrbelServer } from '../orbel-server'
import {
  delayAnswers,
  shortenWaits,
  signIn,
  startTestClient,
  type TestClient,
} from '../test-client'
import { signInTo, startTestServer } from '../test-server'

const MARK = 'only the first user may read this'

let server: OrbelServer
let client: TestClient
beforeEach(async () => {
  server = await startTestServer({ modelPace: 0.1 })
  client = await startTestClient()
})
afterEach(async () => {
  await client.logout()
  await server.stop()
})

/** Signs in with an account of its own; the console tells the code that a phone would get. */
async function signInAsSecond(): Promise<void> {
  client.account.signInServerUrl(server.url)
  const phone = '13912345678'
  const log = vi.mocked(console.log).mockClear()
  await client.sendRegisterSms(phone)
  const code = /\d{6}$/.exec(String(log.mock.calls.flat().at(-1)))?.[0] ?? ''
  const account = { username: 'mei', password: 'long enough' }
  await client.registerWithPhone({ phone, code, ...account })
  await client.login(account.username, account.password)
}

async function filesWith(text: string, folder: string): Promise<string[]> {
  const { files } = getHost()
  const found: string[] = []
  for (const { name, isDirectory } of await files.list(folder).catch(() => [])) {
    const path = `${folder}/${name}`
    if (isDirectory) found.push(...(await filesWith(text, path)))
    else if ((await files.readText(path)).includes(text)) found.push(path)
  }
  return found
}

test('nothing of an account reaches the next one, whatever was under way', async () => {
  await signIn(client, server)
  const first = client.account.profileId
  const otherDevice = await signInTo(server, { deviceId: 'other' })
  const restoreWaits = shortenWaits(5000, 300)
  const answerAtOnce = delayAnswers('/api/chat/sessions', () => 150)

  const chats = []
  // Long enough to be still under way when the last message comes, on a busy machine too.
  for (const text of [`/play long 60 ${MARK}`, `/play ask ${MARK}`]) {
    const chat = await client.createSession({ cloudChat: true, title: MARK })
    await client.sendChat({ sessionId: chat.id, content: text })
    chats.push(chat)
  }
  const [streaming, asking] = chats
  const waiting = await client.createSession({ cloudChat: true, title: MARK })
  server.faults.add({
    path: `/api/chat/sessions/${waiting.serverSessionId}/turns`,
    status: 429,
    body: { error: 'Too many replies are running', code: 'TURN_CONCURRENT_LIMIT' },
    times: Number.POSITIVE_INFINITY,
  })
  const isWaiting = new Promise((resolve) => {
    client.onChatStream(({ type }) => type === 'turn-slot-wait' && resolve(true))
  })
  const sending = client.sendChat({ sessionId: waiting.id, content: MARK })
  const ending = sending.catch((error) => error)
  await isWaiting
  client.setFocusedCloudSessionId(streaming!.id)
  void client.sync.refresh(asking!.id)
  void client.pollCloudSession(asking!.id)

  await client.logout()
  const events = vi.fn()
  client.onChatStream(events)
  await signInAsSecond()
  const own = await client.createSession({ cloudChat: true, title: 'Mine' })
  await client.sendChat({ sessionId: own.id, content: 'Hello' })
  await expect.poll(() => client.isSessionTurnActive(own.id)).toBe(false)
  expect(await ending).toMatchObject({ name: 'CloudChatCancelledError' })
  await client.registry.ensureFresh(true)
  await client.finishWriting()
  answerAtOnce()
  restoreWaits()

  expect(JSON.stringify(client.chats.all())).not.toContain(MARK)
  expect(events.mock.calls.filter(([event]) => event.sessionId !== own.id)).toEqual([])
  expect(await filesWith(MARK, `users/${client.account.profileId}`)).toEqual([])
  expect(await filesWith(MARK, 'anonymous')).toEqual([])
  expect(await filesWith(MARK, `users/${first}`)).toEqual([`users/${first}/sessions.json`])

  const { data } = await otherDevice.send('GET', `/api/chat/sessions/${waiting.serverSessionId}`)
  expect(data).toMatchObject({ messages: [] })
  const reply = async () =>
    (await otherDevice.send('GET', `/api/chat/sessions/${streaming!.serverSessionId}`)).data
  await expect
    .poll(reply, { timeout: 100_000 })
    .toMatchObject({ messages: [{}, { turnOutcome: 'complete' }] })

  await client.logout()
  await signIn(client, server)
  const unsent = { content: MARK, clientDelivery: 'failed' }
  expect((await client.getSession(waiting.id)).messages).toMatchObject([unsent])
}, 180_000)

test('what became of a message on its way is told once its account has left, not amid that', async () => {
  await signIn(client, server)
  const { id } = await client.createSession({ cloudChat: true })
  // The last thing that signing out waits for.
  trafficCounter.recordUpload(1)
  delayAnswers('/usage/report', () => 1500)
  const isTaken = new Promise<void>((resolve) => {
    client.chats.onChange(({ chat }) => {
      if (chat.messages[0] && !chat.messages[0].clientDelivery) resolve()
    })
  })
  const whenTold = client
    .sendChat({ sessionId: id, content: 'Hello' })
    .catch(() => [client.getSessionSync(id), client.getAuthStateSync().user])
  await isTaken
  await client.logout()
  expect(await whenTold).toEqual([null, null])
})

test('changes to notes end in the vault of the account that makes them', async () => {
  await signIn(client, server)
  const { files } = getHost()
  const first = client.account.profileId
  await client.vaultWrite('diary.md', '[[plan]]')
  await client.vaultWrite('plan.md', 'A plan')
  const { rename } = files
  const slowDisk = vi.spyOn(files, 'rename').mockImplementation(async (from, to) => {
    await delay(200)
    await rename(from, to)
  })
  void client.vaultRename('plan.md', 'idea.md')
  await client.logout()
  slowDisk.mockRestore()
  expect(await files.readText(`users/${first}/vault/diary.md`)).toBe('[[idea]]')

  await files.write('vault/old.md', 'From the time before accounts')
  const writing = new Promise((resolve) => {
    client.onAuthStateChanged(() => client.vaultWrite('new.md', 'Mine').then(resolve, resolve))
  })
  await signIn(client, server, 'local')
  expect(await writing).toMatchObject({ code: 'VAULT_CLAIM_PENDING' })
}, 180_000)
