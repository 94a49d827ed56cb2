import type { Page } from '@playwright/test'
import { signIn } from '../orbel-app'
import type { Result } from './result'

/** What a first visit and a later one load before the user sees something to use. */
export async function measureStart(page: Page): Promise<Result[]> {
  const scripts = await countScripts(page)

  const signInPage = await timed(async () => {
    await page.goto('/')
    await page.getByRole('button', { name: 'Sign in', exact: true }).waitFor()
  })
  const signInScripts = scripts()
  await signIn(page)
  const chatHomeScripts = scripts()
  const chatHome = await timed(async () => {
    await page.reload()
    await page.getByRole('button', { name: 'New chat' }).first().waitFor()
  })
  await page.close()
  return [
    { what: 'Script for the sign-in page', measured: signInScripts, unit: 'KB', limit: 300 },
    { what: 'Script for the list of chats', measured: chatHomeScripts, unit: 'KB', limit: 500 },
    { what: 'First start, to the sign-in page', measured: signInPage, unit: 'ms', limit: 1_500 },
    { what: 'Start, to the list of chats', measured: chatHome, unit: 'ms', limit: 1_500 },
  ]
}

/** Returns how many compressed KB of script have come so far. */
async function countScripts(page: Page): Promise<() => number> {
  const devtools = await page.context().newCDPSession(page)
  const scripts = new Set<string>()
  let bytes = 0
  devtools.on('Network.responseReceived', ({ requestId, type }) => {
    if (type === 'Script') scripts.add(requestId)
  })
  devtools.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    if (scripts.has(requestId)) bytes += encodedDataLength
  })
  await devtools.send('Network.enable')
  return () => bytes / 1024
}

async function timed(act: () => Promise<void>): Promise<number> {
  const begin = performance.now()
  await act()
  return performance.now() - begin
}
