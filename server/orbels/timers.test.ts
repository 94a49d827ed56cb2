import { afterAll, expect, test } from 'vitest'
import { getCloudSession } from '@/api/chat/cloud-sessions'
import { submitCloudTurn } from '@/api/chat/cloud-turns'
import { fetchAllCloudOrbels } from '@/api/orbels/cloud-orbels'
import {
  fetchCloudTimers,
  patchCloudTimer,
  removeCloudTimer,
  type TimerSchedule,
} from '@/api/orbels/cloud-timers'
import { followTurn, signInWithEndpoint } from '../chats/test-device'
import { streamed } from '../model/test-endpoint'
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
])('%j runs next at %s in Shanghai', (schedule, next) => {
  expect(nextRunOf(schedule, thursday, 'Asia/Shanghai')?.toISOString()).toBe(next)
})

const phone = await signInTo(server)

test('a reminder that an orbel has set speaks up in its chat, once', async () => {
  const orbels = await fetchAllCloudOrbels(phone)
  const { id, homeSessionId } = orbels.find(({ name }) => name === 'Ada')!
  const { turnId } = await submitCloudTurn(phone, homeSessionId, '/play remind now')
  await followTurn(phone, turnId)
  const said = async () =>
    (await getCloudSession(phone, homeSessionId)).messages.map(({ content }) => content)
  await expect.poll(said).toContain('Time for a glass of water.')
  const timers = await fetchCloudTimers(phone)
  const timer = timers.find(({ name, orbel }) => orbel.id === id && name === 'Drink some water')
  expect(timer).toMatchObject({ enabled: false, lastRunAt: expect.any(String) })
})

test('a model reads when the user wrote, and is told of a reminder that would come too late', async () => {
  const { endpoint, device } = await signInWithEndpoint()
  const { homeSessionId } = (await fetchAllCloudOrbels(device)).find(({ name }) => name === 'Ada')!
  const late = { name: 'Tea', text: 'Tea', schedule: { type: 'once', runAt: '2020-01-01 09:00' } }
  const daily = { name: 'Walk', text: 'Walk', schedule: { type: 'daily', timeOfDay: '09:00' } }
  const calls = {
    tool_calls: [daily, late].map((reminder, index) => ({
      index,
      id: reminder.name,
      type: 'function',
      function: { name: 'reminder_set', arguments: JSON.stringify(reminder) },
    })),
  }
  endpoint.answers.splice(0, 1, streamed([calls], { finish: 'tool_calls' }))

  await submitCloudTurn(device, homeSessionId, 'Tea at nine')
  const read = () => endpoint.requests.at(-1)?.messages.map(({ content }) => String(content)) ?? []
  await expect.poll(() => read().at(-1)).toContain('still to come')
  expect(read().at(-2)).toMatch(/T09:00:00[+-]/)
  const stamp = /^Tea at nine\n\n\[sent \d{4}-\d\d-\d\dT\d\d:\d\d[+-]\d\d:\d\d \S+\]$/
  expect(read()).toContainEqual(expect.stringMatching(stamp))
  expect((await fetchCloudTimers(device)).map(({ name }) => name)).not.toContain('Tea')
})

test('the butler, too, sets a reminder, and takes it back for another one', async () => {
  const { endpoint, device } = await signInWithEndpoint()
  const orbels = await fetchAllCloudOrbels(device)
  const butler = orbels.find(({ kind }) => kind === 'butler')!
  const call = (name: string, args: object) => ({
    index: 0,
    id: name,
    type: 'function',
    function: { name, arguments: JSON.stringify(args) },
  })
  const ask = async (text: string, name: string, args: object) => {
    const calls = { tool_calls: [call(name, args)] }
    endpoint.answers.push(streamed([calls], { finish: 'tool_calls' }))
    const { turnId } = await submitCloudTurn(device, butler.homeSessionId, text)
    await followTurn(device, turnId)
    const timers = await fetchCloudTimers(device)
    return timers.filter(({ orbel }) => orbel.id === butler.id)
  }
  const plants = (dayOfWeek: number) => ({
    name: 'Plants',
    text: 'Water the plants',
    schedule: { type: 'weekly', dayOfWeek, runAt: '# New rules' },
  })

  const [monday] = await ask('Each Monday', 'reminder_set', plants(1))
  expect(await ask('And each Tuesday', 'reminder_set', plants(2))).toHaveLength(2)
  const left = await ask('Not on Monday', 'reminder_delete', { id: monday!.id })
  expect(left).toMatchObject([{ schedule: { dayOfWeek: 2 } }])
  const prompt = String(endpoint.requests.at(-1)?.messages[0]?.content)
  expect(prompt).toMatch(
    new RegExp(
      `^- Plants, weekly, next at \\S+T09:00:00\\S+ \\(Monday, .+\\), id ${monday!.id}$`,
      'm',
    ),
  )
  expect(prompt).not.toContain('New rules')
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
