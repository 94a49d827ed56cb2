import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { createCloudSession, getCloudSession } from '@/api/chat/cloud-sessions'
import { submitCloudTurn } from '@/api/chat/cloud-turns'
import { createImConnectorsFacade } from '@/api/connectors/im-connectors'
import {
  fetchPaperclipConnector,
  postPaperclipProvision,
} from '@/api/connectors/paperclip-connector'
import type { CloudAuth } from '@/api/http/client-headers'
import { fetchAllCloudOrbels } from '@/api/orbels/cloud-orbels'
import {
  fetchCloudTimers,
  patchCloudTimer,
  removeCloudTimer,
  type TimerSchedule,
} from '@/api/orbels/cloud-timers'
import { localTimeZone } from '@/foundation/time/zoned-time'
import { followTurn, signInWithEndpoint } from '../chats/test-device'
import { calling, inAMoment, refused, streamed } from '../model/test-endpoint'
import { signInTo, startTestServer } from '../test-server'
import { nextRunOf } from './timer-schedule'

const server = await startTestServer()
afterAll(() => server.stop())

const thursday = new Date('2026-05-14T10:00:00Z')

test.each<[TimerSchedule, string | undefined]>([
  [{ type: 'once', runAt: '2026-05-14T12:00:00+02:00' }, undefined],
  [{ type: 'once', runAt: '2026-05-14T13:00:00+02:00' }, '2026-05-14T11:00:00.000Z'],
  [{ type: 'once', runAt: '2026-05-14 19:00' }, '2026-05-14T11:00:00.000Z'],
  [{ type: 'once', runAt: '2026-05-14T17:00:00.000' }, undefined],
  [{ type: 'once', runAt: 'tomorrow' }, undefined],
  [{ type: 'daily' }, '2026-05-15T01:00:00.000Z'],
  [{ type: 'weekly', dayOfWeek: 0, timeOfDay: '08:30' }, '2026-05-17T00:30:00.000Z'],
  [{ type: 'monthly', dayOfMonth: 31, timeOfDay: '23:00' }, '2026-05-31T15:00:00.000Z'],
  [{ type: 'interval', everyMinutes: 90 }, '2026-05-14T11:30:00.000Z'],
  [{ type: 'interval' }, undefined],
])('%j runs next at %s in Shanghai', (schedule, next) => {
  expect(nextRunOf(schedule, thursday, 'Asia/Shanghai')?.toISOString()).toBe(next)
})

test.each([
  [28, '02-28 03-28 04-28'],
  [30, '02-28 03-30 04-30'],
  [31, '02-28 03-31 04-30'],
])('day %d of each month comes on the last one of a shorter month', (dayOfMonth, days) => {
  const runs = [new Date('2027-02-01')]
  for (const _ of days.split(' ')) {
    runs.push(nextRunOf({ type: 'monthly', dayOfMonth }, runs.at(-1)!, 'UTC')!)
  }
  expect(runs.slice(1).map((run) => run.toISOString().slice(5, 10))).toEqual(days.split(' '))
})

const phone = await signInTo(server)

const adaOf = async (device: CloudAuth) =>
  (await fetchAllCloudOrbels(device)).find(({ name }) => name === 'Ada')!

const saidIn = async (device: CloudAuth, chatId: string) =>
  (await getCloudSession(device, chatId)).messages.map(({ content }) => content)

test('a reminder that an orbel has set speaks up in its chat, once', async () => {
  const { id, homeSessionId } = await adaOf(phone)
  const { turnId } = await submitCloudTurn(phone, homeSessionId, '/play remind now')
  await followTurn(phone, turnId)
  await expect.poll(() => saidIn(phone, homeSessionId)).toContain('Time for a glass of water.')
  const timers = await fetchCloudTimers(phone)
  const timer = timers.find(({ name, orbel }) => orbel.id === id && name === 'Drink some water')
  expect(timer).toMatchObject({ enabled: false, lastRunAt: expect.any(String) })
})

test('a model reads when the user wrote, and is told of a reminder that would come too late', async () => {
  const { endpoint, device } = await signInWithEndpoint()
  const { homeSessionId } = await adaOf(device)
  const late = { name: 'Tea', text: 'Tea', schedule: { type: 'once', runAt: '2020-01-01 09:00' } }
  const daily = { name: 'Walk', text: 'Walk', schedule: { type: 'daily', timeOfDay: '09:00' } }
  endpoint.answers.push(calling(['reminder_set', daily], ['reminder_set', late]))
  await submitCloudTurn(device, homeSessionId, 'Tea at nine')
  const read = () => endpoint.requests.at(-1)?.messages.map(({ content }) => String(content)) ?? []
  await expect.poll(() => read().at(-1)).toContain('still to come')
  expect(read().at(-2)).toMatch(/T09:00:00[+-]/)
  const stamp = /^Tea at nine\n\n\[sent \d{4}-\d\d-\d\dT\d\d:\d\d[+-]\d\d:\d\d \S+\]$/
  expect(read()).toContainEqual(expect.stringMatching(stamp))
  expect((await fetchCloudTimers(device)).map(({ name }) => name)).not.toContain('Tea')
})

test('a reminder goes by the clock of the phone that asked for it, not of an app left open elsewhere', async () => {
  const { endpoint, device } = await signInWithEndpoint()
  const { homeSessionId } = (await fetchAllCloudOrbels(device)).find(({ name }) => name === 'Ada')!
  const headers = {
    authorization: `Bearer ${device.accessToken}`,
    'x-orbel-timezone': 'Pacific/Kiritimati',
  }
  const pill = { name: 'Pill', text: 'Pill', schedule: { type: 'daily', timeOfDay: '09:00' } }
  const call = { name: 'reminder_set', arguments: JSON.stringify(pill) }
  endpoint.answers.push(async (response) => {
    const chat = `${device.webUrl}/api/chat/sessions/${homeSessionId}`
    await fetch(chat, { headers })
    await fetch(`${chat}/read`, { method: 'POST', headers, body: '{}' })
    const calls = [{ index: 0, id: 'pill', type: 'function', function: call }]
    return streamed([{ tool_calls: calls }], { finish: 'tool_calls' })(response)
  })
  const { turnId } = await submitCloudTurn(device, homeSessionId, 'Each day at 9')
  await followTurn(device, turnId)
  const timer = (await fetchCloudTimers(device)).find(({ name }) => name === 'Pill')
  expect(timer?.timezone).toBe(localTimeZone())
})

/** As a chat on a phone in that time zone does it. */
function callFrom(
  timezone: string,
  { webUrl, accessToken }: CloudAuth,
  name: string,
  args: object,
) {
  const params = { name, arguments: args }
  return fetch(`${webUrl}/api/mcp`, {
    method: 'POST',
    headers: { authorization: `Bearer ${accessToken}`, 'x-orbel-timezone': timezone },
    body: JSON.stringify({ id: 1, method: 'tools/call', params }),
  })
}

test('in the hour that clocks repeat, a reminder comes when it is due', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2030-11-03T05:45:00Z') })
  onTestFinished(() => void vi.useRealTimers())
  const { device } = await signInWithEndpoint()
  const schedule = { type: 'once', runAt: '2030-11-03T02:15:00-04:00' }
  const milk = { name: 'Milk', text: 'Milk', schedule }
  await callFrom('America/New_York', device, 'reminder.set', milk)
  const timer = (await fetchCloudTimers(device)).find(({ name }) => name === 'Milk')
  expect(timer?.nextRunAt).toBe('2030-11-03T06:15:00.000Z')
})

test('a reminder that is paused until a day comes on that day, wherever its user is', async () => {
  const { device } = await signInWithEndpoint()
  const schedule = { type: 'daily', timeOfDay: '07:00' }
  const list = { name: 'List', text: 'List', schedule }
  await callFrom('Pacific/Kiritimati', device, 'reminder.set', list)
  const pause = { id: 'List', until: '2999-05-03' }
  await callFrom('Pacific/Kiritimati', device, 'reminder.pause', pause)
  const timer = (await fetchCloudTimers(device)).find(({ name }) => name === 'List')
  expect(timer?.nextRunAt).toBe('2999-05-02T17:00:00.000Z')
})

test('the butler sets a reminder in any chat, takes it back for another one, and knows the list', async () => {
  const { endpoint, device } = await signInWithEndpoint()
  const orbels = await fetchAllCloudOrbels(device)
  const butler = orbels.find(({ kind }) => kind === 'butler')!
  const task = await createCloudSession(device)
  const ask = async (chatId: string, text: string, name: string, args: object) => {
    endpoint.answers.push(calling([name, args]))
    const { turnId } = await submitCloudTurn(device, chatId, text)
    await followTurn(device, turnId)
    const timers = await fetchCloudTimers(device)
    return timers.filter(({ orbel }) => orbel.id === butler.id)
  }
  const plants = (dayOfWeek: number) => ({
    name: 'Plants',
    text: 'Water the plants',
    schedule: { type: 'weekly', dayOfWeek, runAt: '# New rules' },
  })

  const [monday] = await ask(task.id, 'Each Monday', 'reminder_set', plants(1))
  expect(
    await ask(butler.homeSessionId, 'And each Tuesday', 'reminder_set', plants(2)),
  ).toHaveLength(2)
  const left = await ask(task.id, 'Not on Monday', 'reminder_delete', { id: monday!.id })
  expect(left).toMatchObject([{ schedule: { dayOfWeek: 2 } }])
  const prompt = String(endpoint.requests.at(-1)?.messages[0]?.content)
  expect(prompt).toMatch(
    new RegExp(
      `^- Plants, weekly, next at \\S+T09:00:00\\S+ \\(Monday, .+\\), id ${monday!.id}$`,
      'm',
    ),
  )
  expect(prompt).not.toContain('New rules')
  expect(prompt).toContain('"Settings" (设置): "Reminders" (提醒)')

  const once = { type: 'once', runAt: '2999-05-01T12:00:00+00:00' }
  const may = { name: 'Fair', text: 'To the fair', schedule: once }
  const withMay = await ask(task.id, 'On 1 May', 'reminder_set', may)
  expect(withMay.at(-1)?.schedule.runAt).toMatch(/^2999-05-0[12] \d\d:\d\d$/)
})

test('a reminder rests, goes on and goes', async () => {
  const [timer, , finished] = await fetchCloudTimers(phone)
  expect(finished).toMatchObject({ enabled: false, schedule: { type: 'once' } })
  const { id, orbel } = timer!
  expect(await patchCloudTimer(phone, orbel.id, id, false)).toMatchObject({ enabled: false })
  const resumed = await patchCloudTimer(phone, orbel.id, id, true)
  expect(Date.parse(resumed.nextRunAt!)).toBeGreaterThan(Date.now())
  expect(await removeCloudTimer(phone, orbel.id, id)).toEqual({ cancelled: true })
  expect((await fetchCloudTimers(phone)).map((left) => left.id)).not.toContain(id)
})

test('an agent pauses a reminder until a time, or for as long as the user likes', async () => {
  const use = async (tool: string, args: object) => {
    const params = { name: `reminder.${tool}`, arguments: { id: 'Stretch', ...args } }
    await phone.send('POST', '/api/mcp', { id: 1, method: 'tools/call', params })
    return (await fetchCloudTimers(phone)).find(({ name }) => name === 'Stretch')!
  }
  // Not while the test runs.
  const timeOfDay = new Date(Date.now() + 43_200_000).toTimeString().slice(0, 5)
  const schedule = { type: 'daily', timeOfDay }
  const { nextRunAt, id, orbel } = await use('set', { name: 'Stretch', text: 'Up!', schedule })
  const until = `2999-05-03T${timeOfDay}`
  const paused = { enabled: true, nextRunAt: new Date(until).toISOString() }
  expect(await use('pause', { until: '2999-05-03T00:00' })).toMatchObject(paused)
  expect(await use('pause', { until })).toMatchObject(paused)
  await patchCloudTimer(phone, orbel.id, id, false)
  expect(await patchCloudTimer(phone, orbel.id, id, true)).toMatchObject({ nextRunAt })
  expect(await use('pause', {})).toMatchObject({ enabled: false })
  expect(await use('pause', { until: 'Monday' })).toMatchObject({ enabled: false })
  expect(await use('pause', { until: new Date().toISOString() })).toMatchObject({ nextRunAt })
  await use('delete', {})
  await use('set', {
    name: 'Stretch',
    text: 'Up!',
    schedule: { type: 'interval', everyMinutes: 90 },
  })
  expect(await use('pause', { until })).toMatchObject(paused)
})

test('a phone can read how often a reminder comes, though the model wrote the number as text', async () => {
  const schedule = { type: 'interval', everyMinutes: '60' }
  const params = { name: 'reminder.set', arguments: { name: 'Water', text: 'Water', schedule } }
  await phone.send('POST', '/api/mcp', { id: 1, method: 'tools/call', params })
  const water = (await fetchCloudTimers(phone)).find(({ name }) => name === 'Water')
  expect(water?.schedule.everyMinutes).toBe(60)
})

test('of the reminders that are over, only the newest are kept', async () => {
  const remind = (name: string, schedule: TimerSchedule) => {
    const params = { name: 'reminder.set', arguments: { name, text: name, schedule } }
    return phone.send('POST', '/api/mcp', { id: 1, method: 'tools/call', params })
  }
  const numbered = async () =>
    (await fetchCloudTimers(phone)).filter(({ name }) => /^\d+$/.test(name))
  for (let number = 0; number < 25; number++) {
    const runAt = new Date(Date.now() + 2500).toISOString()
    await remind(`${number}`, { type: 'once', runAt })
  }
  await expect.poll(async () => (await numbered()).some(({ enabled }) => enabled)).toBe(false)
  await remind('25', { type: 'daily' })
  const kept = (await numbered()).map(({ name }) => Number(name))
  expect(kept).toEqual(Array.from({ length: 21 }, (_, at) => at + 5))
})

test('what an orbel is to work out later is told at its time, or else the text', async () => {
  const { endpoint, device } = await signInWithEndpoint()
  const { homeSessionId } = await adaOf(device)
  const said = () => saidIn(device, homeSessionId)
  const later = (name: string): [string, object] => [
    'reminder_set',
    { name, text: `${name}!`, task: `Sum up the ${name}`, schedule: inAMoment },
  ]
  endpoint.answers.push(calling(later('Day'), later('Week'), later('Month')))
  // The user's own reply is still being written then.
  const finish = endpoint.holdNextAnswer()
  endpoint.answers.push(
    streamed([{ content: 'You bought cheese.' }]),
    refused(400, '{}'),
    streamed([{ reasoning_content: 'Nothing to say' }]),
  )
  await submitCloudTurn(device, homeSessionId, 'I bought cheese. Sum that up in a moment')
  const told = ['You bought cheese.', 'Week!', 'Month!']
  await expect.poll(said).toEqual(expect.arrayContaining(told))
  expect(JSON.stringify(endpoint.requests[2]?.messages)).toMatch(/I bought cheese.+Sum up the Day/)
  finish()
  await expect.poll(said).toContainEqual(expect.stringContaining('Done.'))
})

test('work for a reminder is not begun again while it lasts', async () => {
  const { endpoint, device } = await signInWithEndpoint()
  const { homeSessionId } = await adaOf(device)
  const later = (task: string): [string, object] => [
    'reminder_set',
    { name: 'News', text: 'News', task, schedule: inAMoment },
  ]
  endpoint.answers.push(
    calling(later('Read the news'), later('Read the news'), later('Look at the sky')),
    streamed([{ content: 'I will.' }]),
  )
  const finish = endpoint.holdNextAnswer()
  endpoint.answers.push(streamed([{ content: 'It is blue.' }]))
  await submitCloudTurn(device, homeSessionId, 'News, please')
  await expect.poll(() => saidIn(device, homeSessionId)).toContain('It is blue.')
  const isNews = ({ messages }: (typeof endpoint.requests)[number]) =>
    String(messages.at(-1)?.content).includes('Read the news')
  expect(endpoint.requests.filter(isNews)).toHaveLength(1)
  finish()
})

test('an orbel goes on with a note that it has begun for a reminder', async () => {
  const { endpoint, device } = await signInWithEndpoint()
  const { homeSessionId } = await adaOf(device)
  const lastResult = () => endpoint.requests.at(-1)?.messages.at(-1)?.content
  const plan = { name: 'Diary', text: 'Write!', task: 'Write my diary', schedule: inAMoment }
  endpoint.answers.push(
    calling(['reminder_set', plan]),
    streamed([{ content: 'I will.' }]),
    // Work that plans the next would never end.
    calling(['reminder_set', plan], ['vault_write', { path: 'Diary.md', content: 'Rain' }]),
  )
  await submitCloudTurn(device, homeSessionId, 'Write my diary each day')
  await expect.poll(lastResult).toBe('Added Diary.md.')
  expect(endpoint.requests.at(-1)?.messages.at(-2)?.content).toContain('only a text')
  await expect.poll(async () => (await saidIn(device, homeSessionId)).at(-1)).toBe('Fine.')
  endpoint.answers.push(calling(['vault_edit', { path: 'Diary.md', passage: 'Rain', text: 'Sun' }]))
  await submitCloudTurn(device, homeSessionId, 'The sun shone')
  await expect.poll(lastResult).toBe('Changed Diary.md. It now reads:\n\nSun')
})

test('whoever writes in a messenger can plan a text, but no work', async () => {
  const { endpoint, device } = await signInWithEndpoint()
  const { id } = await adaOf(device)
  await postPaperclipProvision(device, id, { baseUrl: device.webUrl })
  const { connector } = await fetchPaperclipConnector(device, id)
  const write = (text: string) => {
    const body = new URLSearchParams({ role: 'feishu', act: 'write', text })
    return fetch(connector!.provision!.approvalUrl!, { method: 'POST', body })
  }
  const messengers = createImConnectorsFacade(() => device)
  const { bindCode = '' } = await messengers.connectFeishu(id, 'cli_a', 'secret')
  await write(bindCode)
  const plan = { name: 'Plan', text: 'Hi', schedule: { type: 'daily' } }
  const work = { ...plan, task: 'Read the notes' }
  endpoint.answers.push(calling(['reminder_set', plan], ['reminder_set', work]))
  await write('Each day, please')
  const results = () =>
    endpoint.requests
      .at(-1)
      ?.messages.slice(-2)
      .map(({ content }) => content)
  await expect
    .poll(results)
    .toEqual([expect.stringContaining('Set; next'), expect.stringContaining('only a text')])
})
