import { expect, test, vi } from 'vitest'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import type { ChatNotifySessionUpdate } from '../chat/notify-messages'
import {
  buildReminderNotice,
  ReminderDeduper,
  reminderNotificationId,
  scheduleReminderNotification,
} from './reminder-notifications'

const UPDATE: ChatNotifySessionUpdate = {
  type: 'session.updated',
  sessionId: 's1',
  revision: 7,
  reason: 'timer-fire',
  at: '2027-01-08T08:30:00Z',
  preview: { text: ' Water \n the plants ' },
}

test('tells of a timer that ran, in few words', () => {
  const notice = { key: 's1:7', sessionId: 's1', title: 'Reminder', body: 'Water the plants' }
  expect(buildReminderNotice(UPDATE, 'en')).toEqual(notice)
  const long = { text: 'x'.repeat(200), messageId: 'm1' }
  expect(buildReminderNotice({ ...UPDATE, preview: long }, 'zh')).toEqual({
    key: 'm1',
    sessionId: 's1',
    title: '提醒',
    body: `${'x'.repeat(159)}…`,
  })
  const plants = { text: `${'x'.repeat(158)}🌱🌱` }
  const cut = buildReminderNotice({ ...UPDATE, preview: plants }, 'en')?.body
  expect(cut).toBe(`${'x'.repeat(158)}…`)
})

test.each([[{ reason: 'message' }], [{ preview: { text: ' ' } }], [{ preview: undefined }]])(
  'says nothing about %j',
  (change) => expect(buildReminderNotice({ ...UPDATE, ...change }, 'en')).toBeNull(),
)

test('a run counts once, until many others followed', () => {
  const deduper = new ReminderDeduper(2)
  expect(['a', 'a', 'b', 'a', 'c', 'a'].map((key) => deduper.claim(key))).toEqual([
    true,
    false,
    true,
    false,
    true,
    true,
  ])
})

test.each([
  ['', 5381],
  ['abc', 193485963],
])('the notification of %j has the number %i', (key, id) => {
  expect(reminderNotificationId(key)).toBe(id)
})

test.each([
  ['allowed', true, false, 1],
  ['asked and granted', false, true, 1],
  ['refused', false, false, 0],
])('shows a notification when %s', async (_, allowed, granted, shown) => {
  const show = vi.fn().mockRejectedValue(new Error('No channel'))
  const notifications = {
    isAllowed: async () => allowed,
    askPermission: async () => granted,
    show,
    plan: async () => {},
    onTap: () => () => {},
  }
  setHost(createMemoryHost({ notifications }))
  await scheduleReminderNotification({ key: 'abc', sessionId: 's1', title: 'Reminder', body: 'Go' })
  expect(show).toHaveBeenCalledTimes(shown)
  if (shown) expect(show.mock.calls[0]![0]).toMatchObject({ extra: { homeSessionId: 's1' } })
})
