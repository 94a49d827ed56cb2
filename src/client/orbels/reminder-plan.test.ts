import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import type { TimerListEntry, TimerSchedule } from '@/api/orbels/cloud-timers'
import type { ToolExecution } from '@/foundation/records/chat-records'
import { getHost, type Notifications, setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { replacePlatform } from '@/platform/platform-name'
import { changesReminders, ReminderPlan } from './reminder-plan'

const next = new Date(Date.now() + 3_600_000)
const on = { hour: next.getHours(), minute: next.getMinutes() }

function timer(schedule: Partial<TimerSchedule>, more: Partial<TimerListEntry> = {}) {
  const orbel = { homeSessionId: 'home', timersEnabled: true }
  const nextRunAt = next.toISOString()
  return {
    id: 'tea',
    name: 'Tea',
    enabled: true,
    nextRunAt,
    orbel,
    schedule,
    ...more,
  } as TimerListEntry
}

let turn: (isActive: boolean) => void
afterEach(() => replacePlatform('web'))

function phone(isAllowed = true) {
  const plan = vi.fn<Notifications['plan']>(async () => {})
  const { notifications, app } = createMemoryHost()
  app.onActiveChange = (listener) => {
    turn = listener
    return () => {}
  }
  setHost(
    createMemoryHost({
      app,
      notifications: { ...notifications, isAllowed: async () => isAllowed, plan },
    }),
  )
  return plan
}

test.each([
  ['once', { type: 'once' }, { at: next }],
  ['every day', { type: 'daily' }, { on }],
  ['every week', { type: 'weekly' }, { on: { ...on, weekday: next.getDay() + 1 } }],
  ['every month', { type: 'monthly' }, { on: { ...on, day: next.getDate() } }],
] as const)('the phone knows beforehand what is to come %s', async (_, schedule, time) => {
  const plan = phone()
  const extra = { homeSessionId: 'home' }
  await new ReminderPlan().follow([timer(schedule)], 'en')
  const notification = { id: expect.any(Number), title: 'Reminder', body: 'Tea', extra, time }
  expect(plan).toHaveBeenCalledExactlyOnceWith([notification])
})

test('what comes again after some time is planned often, and never in place of another reminder', async () => {
  const plan = phone()
  const water = timer({ type: 'interval', everyMinutes: 90 }, { id: 'water', name: 'Water' })
  await new ReminderPlan().follow([water, timer({ type: 'daily' })], 'en')
  const planned = plan.mock.calls[0]![0]
  const later = { at: new Date(next.getTime() + 90 * 60_000) }
  expect(planned).toHaveLength(60)
  expect(planned.slice(0, 3)).toMatchObject([{ body: 'Water' }, { body: 'Tea' }, { time: later }])
  expect(new Set(planned.map(({ id }) => id)).size).toBe(60)
})

test.each([
  [{ type: 'daily' }, 3],
  [{ type: 'weekly' }, 16],
  [{ type: 'monthly' }, 62],
] as const)('the phone stays silent while %j is paused', async (schedule, days) => {
  const plan = phone()
  const at = new Date(next.getTime() + days * 86_400_000)
  await new ReminderPlan().follow([timer(schedule, { nextRunAt: at.toISOString() })], 'en')
  const planned = plan.mock.calls[0]![0]
  expect(planned).toHaveLength(12)
  expect(planned[0]).toMatchObject({ time: { at } })
})

test('what comes on the last day of each month is planned for a year', async () => {
  const plan = phone()
  const nextRunAt = new Date(2999, 0, 31, 9).toISOString()
  await new ReminderPlan().follow([timer({ type: 'monthly', dayOfMonth: 31 }, { nextRunAt })], 'en')
  const planned = plan.mock.calls[0]![0]
  expect(planned).toHaveLength(12)
  expect(planned.slice(0, 4).map(({ time }) => time)).toEqual(
    [31, 28, 31, 30].map((day, month) => ({ at: new Date(2999, month, day, 9) })),
  )
  // In another zone than the reminder's, it may still be the day before.
  const at = new Date(2999, 0, 30, 19)
  const elsewhere = { nextRunAt: at.toISOString() }
  await new ReminderPlan().follow([timer({ type: 'monthly', dayOfMonth: 31 }, elsewhere)], 'en')
  expect(plan.mock.calls[1]![0][0]).toMatchObject({ time: { at } })
})

test('of more reminders than an iPhone keeps, it knows those that come first', async () => {
  const plan = phone()
  const birthdays = Array.from({ length: 70 }, (_, id) =>
    timer({ type: 'once' }, { id: `${id}`, name: 'Birthday', nextRunAt: '2999-05-01T09:00:00Z' }),
  )
  await new ReminderPlan().follow([...birthdays, timer({ type: 'once' })], 'en')
  const planned = plan.mock.calls[0]![0]
  expect(planned).toHaveLength(60)
  expect(planned[0]).toMatchObject({ body: 'Tea' })
})

test('only a changed list is planned anew, without what is paused or over', async () => {
  const plan = phone()
  const reminders = new ReminderPlan()
  for (const more of [{}, {}, { enabled: false }, { nextRunAt: undefined }]) {
    await reminders.follow([timer({ type: 'daily' }, more)], 'en')
  }
  expect(plan.mock.calls).toEqual([[[expect.objectContaining({ body: 'Tea' })]], [[]]])
})

test('the phone is told of one list after the other', async () => {
  const plan = phone()
  let atOnce = 0
  plan.mockImplementation(async () => {
    expect(++atOnce).toBe(1)
    await new Promise((done) => setTimeout(done))
    atOnce--
  })
  const reminders = new ReminderPlan()
  const lists = [[timer({ type: 'daily' })], []]
  await Promise.all(lists.map((timers) => reminders.follow(timers, 'en')))
  expect(plan).toHaveBeenLastCalledWith([])
})

test('an Android phone has the list while the app is away', async () => {
  replacePlatform('android')
  const plan = phone()
  const reminders = new ReminderPlan()
  await reminders.follow([timer({ type: 'daily' })], 'en')
  for (const isActive of [false, true]) turn(isActive)
  await expect.poll(() => plan.mock.calls).toHaveLength(3)
  expect(plan.mock.calls).toEqual([[[]], [[expect.objectContaining({ body: 'Tea' })]], [[]]])
})

test('an Android phone that was offline does not remind again of what it has shown', async () => {
  replacePlatform('android')
  const plan = phone()
  const reminders = new ReminderPlan()
  await reminders.follow([timer({ type: 'once' })], 'en')
  turn(false)
  await expect.poll(() => plan.mock.lastCall).toEqual([[expect.objectContaining({ body: 'Tea' })]])
  const clock = vi.spyOn(Date, 'now').mockReturnValue(next.getTime() + 1000)
  onTestFinished(() => clock.mockRestore())
  turn(true)
  await expect.poll(() => plan.mock.lastCall).toEqual([[]])
  turn(false)
  await reminders.follow([], 'en')
  expect(plan).toHaveBeenCalledTimes(3)
})

test('whoever wants no notifications gets none, and is not asked when they have left the app', async () => {
  replacePlatform('android')
  const plan = phone(false)
  const ask = vi.spyOn(getHost().notifications, 'askPermission')
  const reminders = new ReminderPlan()
  for (const asked of [1, 1]) {
    await reminders.follow([timer({ type: 'daily' })], 'en')
    expect(ask).toHaveBeenCalledTimes(asked)
    turn(false)
  }
  expect(plan).not.toHaveBeenCalledWith([expect.anything()])
})

test('a file that an agent writes after it has set a reminder costs no list for each of its pieces', () => {
  const reminder = { id: 'r', toolName: 'reminder.set', status: 'success' } as const
  const file = { id: 'f', toolName: 'file_write', status: 'running', preparing: true } as const
  const isChange = (...toolExecutions: ToolExecution[]) =>
    changesReminders({ type: 'delta', delta: '', toolExecutions, sessionId: 's', messageId: 'm' })
  expect([isChange(reminder), isChange(reminder, file)]).toEqual([true, false])
})
