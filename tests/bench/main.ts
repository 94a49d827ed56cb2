import { rmSync } from 'node:fs'
import { chromium } from '@playwright/test'
import { chromiumPath, QUIET_CHROMIUM_FLAGS } from '../../scripts/chromium.mjs'
import { startTestServer } from '../../server/test-server'
import { signIn } from '../orbel-app'
import { measureChats } from './chat-use'
import { measureMemory } from './memory'
import { plantLongUse } from './planted-state'
import type { Result } from './result'
import { measureStart } from './start'

function show({ what, measured, unit, limit }: Result): string {
  const number = measured.toFixed(unit === '×' ? 1 : 0)
  const verdict = measured > limit ? '  too much' : ''
  return `${what.padEnd(38)}${`${number} ${unit}`.padStart(9)}   at most ${limit} ${unit}${verdict}`
}

const stateFolder = await plantLongUse()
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
  report(await measureMemory(page))
} finally {
  await browser.close()
  await server.stop()
  rmSync(stateFolder, { recursive: true, force: true })
}
process.exitCode = results.some(({ measured, limit }) => !(measured <= limit)) ? 1 : 0
