import { expect, test, vi } from 'vitest'
import { ReminderDeduper } from '@/api/orbels/reminder-notifications'
import { Listeners } from '@/foundation/state/listeners'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { type ReminderOpenRequest, reminderMembers } from './reminders'

const membersOfClient = () =>
  reminderMembers({
    getResolvedLocale: () => 'en',
    _pendingReminderOpen: null,
    _reminderDeduper: new ReminderDeduper(),
    _reminderOpenListeners: new Listeners<ReminderOpenRequest>(),
  })

test('a reminder is shown once', async () => {
  const show = vi.fn(async () => {})
  const notifications = {
    isAllowed: async () => true,
    askPermission: vi.fn(),
    show,
    onTap: vi.fn(),
  }
  setHost(createMemoryHost({ notifications }))
  const members = membersOfClient()
  const news = { type: 'session.updated', sessionId: 'home', revision: 5, at: '' } as const
  const preview = { text: 'Water the plants' }
  members._showReminder({ ...news, reason: 'timer-fire', preview })
  members._showReminder({ ...news, reason: 'timer-fire', preview })
  await vi.waitFor(() => expect(show).toHaveBeenCalled())
  expect(show).toHaveBeenCalledTimes(1)
})

test('a tap on a reminder waits for somebody who opens chats', () => {
  const members = membersOfClient()
  const [first, second] = [vi.fn(), vi.fn()]
  members._openReminder('home')
  members.onReminderOpen(first)
  members.onReminderOpen(second)
  expect(first).toHaveBeenCalledExactlyOnceWith({ homeSessionId: 'home' })
  expect(second).not.toHaveBeenCalled()
})
