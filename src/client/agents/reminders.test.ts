import { expect, test, vi } from 'vitest'
import { setHost } from '@/platform/host'
import { createMemoryHost } from '@/platform/host.memory'
import { Reminders } from './reminders'

const openReminders = () => new Reminders({ locale: () => 'en' })

test('a reminder is shown once', async () => {
  const show = vi.fn(async () => {})
  const notifications = {
    isAllowed: async () => true,
    askPermission: vi.fn(),
    show,
    plan: vi.fn(),
    onTap: vi.fn(),
  }
  setHost(createMemoryHost({ notifications }))
  const reminders = openReminders()
  const news = { type: 'session.updated', sessionId: 'home', revision: 5, at: '' } as const
  const preview = { text: 'Water the plants' }
  reminders.show({ ...news, reason: 'timer-fire', preview })
  reminders.show({ ...news, reason: 'timer-fire', preview })
  await expect.poll(() => show).toHaveBeenCalled()
  expect(show).toHaveBeenCalledTimes(1)
})

test('a tap on a reminder waits for somebody who opens chats', () => {
  setHost(createMemoryHost())
  const reminders = openReminders()
  const [first, second] = [vi.fn(), vi.fn()]
  reminders.open('home')
  reminders.onReminderOpen(first)
  reminders.onReminderOpen(second)
  expect(first).toHaveBeenCalledExactlyOnceWith({ homeSessionId: 'home' })
  expect(second).not.toHaveBeenCalled()
})
