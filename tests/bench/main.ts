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
import { PHONE } from './page-work'
import { plantChats, plantState } from './planted-state'
import type { Result } from './result'
import { measureScrolling } from './scrolling'
import { measureServerWork } from './server-work'
import { measureStart } from './start'
import { measureStreamedDeltas } from './streamed-delta'
import { measureSync } from './sync'
import { measureVaultSync } from './vault-sync'

/** As precise as it is shown: more would be noise. */
const rounded = ({ measured, unit }: Result) =>
  measured.toFixed(unit === '×' || unit === '' ? 1 : 0)

const isTooMuch = (result: Result) => Number(rounded(result)) > result.limit

function show(result: Result): string {
  const { what, unit, limit } = result
  const number = rounded(result)
  const verdict = isTooMuch(result) ? '  too much' : ''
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
let isWithinLimits = true

/** Those whose names were given, or all. */
const wantedParts = process.argv.slice(2)
const parts: string[] = []

/** A part that fails says so, and the others still run. */
async function report(part: string, measure: () => Result[] | Promise<Result[]>): Promise<void> {
  parts.push(part)
  if (wantedParts.length > 0 && !wantedParts.includes(part)) return
  try {
    for (const line of await measure()) {
      isWithinLimits &&= !isTooMuch(line)
      console.log(show(line))
    }
  } catch (error) {
    isWithinLimits = false
    console.log(`${part.padEnd(42)}   failed   ${String(error).split('\n')[0]}`)
  }
}

try {
  const phone = { ...PHONE, baseURL: server.url }
  await report('Start', async () => measureStart(await browser.newPage(phone)))
  const page = await browser.newPage(phone)
  await signIn(page)
  await report('Chats', () => measureChats(page))
  await report('Scrolling', () => measureScrolling(browser, phone))
  await report('Long replies', () => measureLongReply(browser))
  await report('Streamed text', measureStreamedDeltas)
  await report('Memory', () => measureMemory(page))
  await page.close()
  await report('Notes', () => measureNotes(browser))
  await report('Writing a note', () => measureNoteTyping(browser))
  await report('Sync', measureSync)
  await report('Sync of a vault', () => measureVaultSync(browser))
  await report('First sync', () => measureFirstSync(browser))
  await report('Work of the server', measureServerWork)
} finally {
  await browser.close()
  await server.stop()
  rmSync(stateFolder, { recursive: true, force: true })
}
const unknown = wantedParts.filter((part) => !parts.includes(part))
if (unknown.length > 0) console.log(`No part ${unknown.join(', ')}. There are: ${parts.join(', ')}`)
process.exitCode = isWithinLimits && unknown.length === 0 ? 0 : 1
