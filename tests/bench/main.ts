import { rmSync } from 'node:fs'
import { chromium } from '@playwright/test'
import { chromiumPath, QUIET_CHROMIUM_FLAGS } from '../../scripts/chromium.mjs'
import { startTestServer } from '../../server/test-server'
import { signIn } from '../orbel-app'
import { measureChats } from './chat-use'
import { measureFirstSync } from './first-sync'
import { measureLongReply } from './long-reply'
import { measureMemory } from './memory'
import { measureNoteTyping } from './note-typing'
import { measureNotes } from './notes'
import { plantChats, plantState } from './planted-state'
import type { Result } from './result'
import { measureScrolling } from './scrolling'
import { measureServerWork } from './server-work'
import { measureStart } from './start'
import { measureStreamedDeltas } from './streamed-delta'
import { measureSync } from './sync'
import { measureVaultSync } from './vault-sync'

function show({ what, measured, unit, limit }: Result): string {
  const number = measured.toFixed(unit === '×' || unit === '' ? 1 : 0)
  const verdict = measured > limit ? '  too much' : ''
  return `${what.padEnd(42)}${`${number} ${unit}`.padStart(9)}   at most ${limit} ${unit}${verdict}`
}

// The client's sync tells the console what it does.
console.info = console.debug = () => undefined

const stateFolder = await plantState(plantChats)
const server = await startTestServer({ stateFolder, pages: 'built', modelPace: 1 })
const browser = await chromium.launch({
  executablePath: chromiumPath(),
  args: QUIET_CHROMIUM_FLAGS,
})
const results: Result[] = []
const report = (lines: Result[]) => {
  results.push(...lines)
  for (const line of lines) console.log(show(line))
}
try {
  const phone = { baseURL: server.url, viewport: { width: 390, height: 844 }, hasTouch: true }
  report(await measureStart(await browser.newPage(phone)))
  const page = await browser.newPage(phone)
  await signIn(page)
  report(await measureChats(page))
  report(await measureScrolling(browser, page))
  report(await measureLongReply(browser))
  report(measureStreamedDeltas())
  report(await measureMemory(page))
  await page.close()
  report(await measureNotes(browser))
  report(await measureNoteTyping(browser))
  report(await measureSync())
  report(await measureVaultSync(browser))
  report(await measureFirstSync(browser))
  report(measureServerWork())
} finally {
  await browser.close()
  await server.stop()
  rmSync(stateFolder, { recursive: true, force: true })
}
process.exitCode = results.some(({ measured, limit }) => !(measured <= limit)) ? 1 : 0
