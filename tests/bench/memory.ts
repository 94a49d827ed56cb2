import type { Page } from '@playwright/test'
import { leaveChat, openChat } from './chat-use'
import { LONG_CHAT, SHORT_CHAT } from './planted-state'
import type { Result } from './result'

const ROUNDS = 30

/** An hour's wandering through the app, played quickly. */
export async function measureMemory(page: Page): Promise<Result[]> {
  for (let n = 0; n < 3; n++) await wander(page)
  const before = await usedMemory(page)
  for (let n = 0; n < ROUNDS; n++) await wander(page)
  const after = await usedMemory(page)
  return [
    { what: 'Memory after a few minutes of use', measured: before, unit: 'MB', limit: 60 },
    { what: 'What an hour of use adds', measured: after - before, unit: 'MB', limit: 10 },
  ]
}

async function wander(page: Page): Promise<void> {
  for (const title of [LONG_CHAT, SHORT_CHAT]) {
    await openChat(page, title)
    await leaveChat(page)
  }
  const modules = page.getByRole('navigation')
  for (const name of ['Notes', 'Settings', 'Chat']) {
    await modules.getByRole('button', { name, exact: true }).click()
  }
}

export async function usedMemory(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('HeapProfiler.enable')
  await devtools.send('HeapProfiler.collectGarbage')
  const { usedSize } = await devtools.send('Runtime.getHeapUsage')
  await devtools.detach()
  return usedSize / 2 ** 20
}
