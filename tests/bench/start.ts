import type { Page } from '@playwright/test'
import { signIn } from '../orbel-app'
import { countWaits, untilShown, workFor } from './page-work'
import { SHORT_CHAT } from './planted-state'
import type { Result } from './result'

/** What a first visit and a later one load and do before the user sees something to use. */
export async function measureStart(page: Page): Promise<Result[]> {
  const scripts = await countScripts(page)
  const openSignIn = async () => {
    await page.goto('/')
    await untilShown(page, 'Sign in')
  }
  const openChats = async () => {
    await page.reload()
    await untilShown(page, SHORT_CHAT)
  }

  const signInWork = await workFor(page, openSignIn)
  const signInScripts = scripts()
  await signIn(page)
  // What comes later, such as the notes editor, comes ahead of its use.
  const chatHomeScripts = scripts()
  await untilShown(page, SHORT_CHAT)
  const chatHomeWork = await workFor(page, openChats)
  const chatHomeWaits = await countWaits(page, openChats)
  await page.close()
  return [
    { what: 'Script for the sign-in page', measured: signInScripts, unit: 'KB', limit: 160 },
    { what: 'Script for the list of chats', measured: chatHomeScripts, unit: 'KB', limit: 500 },
    { what: 'Work until the sign-in page', measured: signInWork, unit: 'ms', limit: 500 },
    { what: 'Work until the list of 500 chats', measured: chatHomeWork, unit: 'ms', limit: 800 },
    { what: 'Answers waited for until then', measured: chatHomeWaits, unit: '', limit: 3 },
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
