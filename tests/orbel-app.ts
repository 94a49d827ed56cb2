import { test as base, expect, type Page } from '@playwright/test'
import type { OrbelServer } from '../server/orbel-server'
import { startTestServer } from '../server/test-server'

/** Each journey has the built app and a server of its own. */
export const test = base.extend<{ server: OrbelServer }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads the needed fixtures from here
  server: async ({}, use) => {
    const server = await startTestServer({ pages: 'built' })
    await use(server)
    await server.stop()
  },
  baseURL: async ({ server }, use) => use(server.url),
})

export { expect }

const PASSWORD = 'demo-password'

/** Signs in on the first page, by the way a user takes. */
export async function signIn(page: Page, username = 'demo'): Promise<void> {
  await page.goto('/')
  await page.getByRole('radio', { name: 'Password' }).check()
  await page.getByPlaceholder('Username').fill(username)
  await page.getByPlaceholder('Password').fill(PASSWORD)
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'Sign in', exact: true }).click()
  await expect(page.getByRole('navigation')).toBeVisible()
}
