import type { BrowserContext, Page } from '@playwright/test'
import { SeededRandom } from '@/foundation/values/seeded-random'
import { sampleProgram } from '../../server/miniprog/sample-programs'
import { packageOf, serviceOf } from '../../server/miniprog/test-programs'
import { signInTo } from '../../server/test-server'
import { openSyncedNotes } from '../notes-app'
import { button, expect, goHome, openModule, signIn, test } from '../orbel-app'
import { Leftovers } from './leftovers'
import { PLACES, syncNotes } from './places'
import { RandomUser } from './random-user'

/**
 * `USER_SEED=100 npx playwright test random-users --repeat-each 50` lets fifty others try it, the
 * hundredth first. With more rounds and steps each of them goes on for longer.
 */
const SEED = Number(process.env.USER_SEED ?? 1)
const ROUNDS = Number(process.env.USER_ROUNDS ?? 3)
const STEPS = Number(process.env.USER_STEPS ?? 25)

/** A minute: what the app does now and then may still wait to be done once more. */
const REST_MS = 70_000

const MODULES = ['Chat', 'Computer', 'Notes', 'Mini programs', 'Settings'] as const

const INTERRUPTIONS: Record<string, (page: Page, context: BrowserContext) => Promise<Page>> = {
  async 'a reload'(page) {
    await page.reload()
    return page
  },
  async 'the end of the app'(page, context) {
    await page.close()
    const next = await context.newPage()
    await next.goto('/')
    return next
  },
  async 'a sign-out'(page) {
    await goHome(page)
    await openModule(page, 'Settings')
    const signOut = button(page, 'Sign out')
    await expect(async () => {
      if (!(await signOut.isVisible())) await button(page, 'Back').tap({ timeout: 1000 })
      await expect(signOut).toBeVisible({ timeout: 1000 })
    }).toPass()
    await signOut.tap()
    await expect(page.getByPlaceholder('Username')).toHaveValue('demo')
    await signIn(page)
    return page
  },
  async 'a lost connection'(page) {
    await loseConnection(page)
    return page
  },
}

/** For a moment. */
async function loseConnection(page: Page): Promise<void> {
  await page.context().setOffline(true)
  await page.waitForFunction(() => !navigator.onLine)
  await page.context().setOffline(false)
}

// What can't be done is a fault to report at once, not at the end of the test's time.
test.use({ actionTimeout: 30_000, navigationTimeout: 60_000 })

test('whatever users do, the app goes on, keeps their words and comes to rest', async ({
  page: firstPage,
  context,
  server,
}, { repeatEachIndex }) => {
  const seed = SEED + repeatEachIndex
  test.setTimeout(120_000 + ROUNDS * 120_000)
  const service = serviceOf(await signInTo(server, { deviceId: 'other-device' }))
  /** Users may have deleted it, and its folder among the notes. */
  const bringHabits = async () => {
    await service.import(packageOf(Object.fromEntries(sampleProgram('habits'))), '?as=habits')
    await service.agree('habits')
  }

  const errors: string[] = []
  context.on('weberror', (error) => errors.push(String(error.error().stack)))
  context.on('console', (line) => {
    // The browser and the sync tell of answers that this test has spoilt.
    const isExpected = /^Failed to load resource|^WebSocket connection|^\[sync\]/.test(line.text())
    if (line.type() === 'error' && !isExpected) errors.push(line.text())
  })
  // A page that is closed takes its dialog along.
  context.on('dialog', (dialog) => dialog.accept().catch(() => undefined))
  // Links out of the app.
  context.on('page', (opened) => {
    void opened.opener().then((opener) => opener && opened.close())
  })

  const leftovers = await Leftovers.follow(context)
  let page = firstPage
  await openSyncedNotes(page)
  await goHome(page)
  const atRest = await leftovers.whenSettled(page)

  const random = new SeededRandom(seed).below
  const user = new RandomUser(server, random)
  const choose = <Choice>(choices: readonly Choice[]) => choices[random(choices.length)] as Choice
  try {
    for (let round = 1; round <= ROUNDS; round++) {
      const module = choose(MODULES)
      user.done.push(`Open ${module}`)
      await goHome(page)
      if (module === 'Computer') await page.getByRole('tab', { name: module }).tap()
      else await openModule(page, module)
      for (let step = 0; step < STEPS; step++) await user.act(page)
      server.faults.clear()
      // What could not be loaded waits for the network to return.
      await loseConnection(page)
      await goHome(page)
      await expect.poll(() => leftovers.beyond(atRest, page), { timeout: REST_MS }).toEqual([])

      // Else a folder that they have renamed would take the program along later on.
      await syncNotes(page, server)
      await goHome(page)
      await bringHabits()
      const word = `word${round}x`
      const place = choose(PLACES)
      const [interruption, interrupt] = choose(Object.entries(INTERRUPTIONS))
      user.done.push(`Write ${word} in ${place.name}, then ${interruption}`)
      await place.write(page, word)
      page = await interrupt(page, context)
      await goHome(page)
      await place.find(page, word)
      expect(errors).toEqual([])
    }
  } catch (error) {
    console.log(`What user ${seed} did:\n${user.done.join('\n')}`)
    throw error
  }
})
