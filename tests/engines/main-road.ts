import { writeFileSync } from 'node:fs'
import type { OrbelServer } from '../../server/orbel-server'
import { DEMO_PASSWORD } from '../../server/test-server'
import { expect, test } from '../orbel-app'
import { type Browser, eventually } from './browser'
import { startFirefox } from './firefox'
import { User } from './user'
import { installWaysOut } from './ways-out'
import { startWebKit } from './webkit'

const ENGINES = { WebKit: startWebKit, Firefox: startFirefox }

for (const [name, start] of Object.entries(ENGINES)) {
  test(`the main road in ${name}`, async ({ server }) => {
    const browser = await start(390, 844).catch((error) =>
      console.log(`${name} doesn't start here, so its journey is left out: ${error}`),
    )
    test.skip(!browser)
    if (!browser) return
    const trap = await installWaysOut(server)
    try {
      await leaveAmidStart(browser, server)
      await reloadWhileLoading(browser, server)
      await walk(browser, server.url)
      expect(trap.visits).toEqual([])
    } catch (error) {
      // A browser that has crashed shows nothing.
      const path = test.info().outputPath('page.png')
      writeFileSync(path, await browser.picture().catch(() => ''), 'base64')
      await test.info().attach('what the page showed', { path })
      throw error
    } finally {
      trap.close()
      await browser.end()
    }
  })
}

/** On a slow line the pictures come late, and users lose patience. */
async function reloadWhileLoading(browser: Browser, { url, faults }: OrbelServer): Promise<void> {
  faults.add({ path: '/icon.svg', delayMs: 5_000, times: 2 })
  const user = new User(browser)
  await browser.open(url)
  for (let count = 0; count < 2; count++) {
    await user.see('label', 'Password')
    await reload(browser)
  }
}

/** Hides the old page, which stays until the new one is there: nobody may take it for that one. */
const reload = (browser: Browser) =>
  browser.run('document.documentElement.hidden = true; location.reload()', 'page')

/** A browser may keep the page, but not what it was waiting for: its script, or the rest of the app. */
async function leaveAmidStart(browser: Browser, { url, faults }: OrbelServer): Promise<void> {
  const user = new User(browser)
  const leaveAndComeBack = async () => {
    await user.see('.m-start')
    await visitAnotherSite(browser, url)
    await browser.goBack()
    await user.see('label', 'Password')
  }
  const [script = ''] = /\/assets\/index-.*?\.js/.exec(await (await fetch(url)).text()) ?? []
  faults.add({ path: script, delayMs: 20_000 })
  await browser.open(url)
  await leaveAndComeBack()

  faults.add({ path: '/assets/start-app', delayMs: 20_000 })
  // Who has an account waits for all of the app.
  await browser.run("localStorage.orbel_auth_state = '{}'", 'page')
  await reload(browser)
  await leaveAndComeBack()
}

async function visitAnotherSite(browser: Browser, app: string): Promise<void> {
  await browser.open(`${app.replace('localhost', '127.0.0.1')}/terms/en`)
  await new User(browser).see('h1', 'User Agreement')
}

async function walk(browser: Browser, app: string): Promise<void> {
  const user = new User(browser)
  const openModule = (name: string) => user.tap('nav button', name)

  await browser.open(app)
  await user.tap('label', 'Password')
  await user.write('input', 'Username', 'demo')
  await user.write('input', 'Password', DEMO_PASSWORD)
  await user.tap('.m-login-agreement input')
  await user.tap('button[type=submit]', 'Sign in')

  await user.tapUntil('.m-composer-idle', 'button', 'New chat')
  await user.tap('.m-composer-idle')
  await user.type('/play tools')
  await user.tap('button', 'Send')
  await user.see('[data-message-id]', 'All done.')
  await user.tap('button', 'Chats')

  await user.tap('button', 'Ada')
  await user.tap('.m-composer-idle')
  await user.type('/play desktop')
  await user.tap('button', 'Send')
  await user.tap('button', 'Open cloud desktop')
  await seeMoving(browser)
  await user.tap('button', 'Close')
  await user.tap('button', "I'm done")
  await user.see('[data-message-id]', 'Thank you.')
  await user.tap('button', 'Chat details')
  await user.see('main', 'Background tasks')
  await user.see('main dl', 'First met')
  await user.tap('button', 'Chats')

  await openModule('Mini programs')
  await user.tap('main button', 'Habits')
  await user.tapUntil('main iframe', '[role=alertdialog] button', 'Run here')
  await user.inFrame().write('input', 'New habit', 'Read\n')
  await user.inFrame().see('button', 'Read')
  await user.tap('button', 'All mini programs')
  await user.tap('main button', 'Ways out')
  await user.inFrame().see('p', 'Still here')
  await user.tap('button', 'All mini programs')

  await openModule('Chat')
  await user.tap('button', 'Three days in Lisbon')
  await user.see('.m-composer-idle')
  await browser.goBack()
  await user.see('button', 'New chat')

  await openModule('Notes')
  await user.tap('button', 'New note')
  await user.write('input', 'Note name', 'Trees')
  await user.tap('button', 'Create')
  await user.write('[contenteditable=true]', '', '| Tree | Age |\n| - | - |\n| Oak | 90 |\n\n')
  await user.see('table', 'Oak')
  await user.tap('main button', 'Preview')

  // A page that is left may fall asleep, with what the next one needs.
  const leave = () => visitAnotherSite(browser, app)
  /** A browser may have kept the page, or else loads it anew. */
  const isAsLeft = async () => {
    await user.see('#root')
    const loading = "return performance.getEntriesByType('navigation')[0].type"
    return (await browser.run(loading, 'page')) !== 'back_forward'
  }
  const waysBack = {
    address: () => leave().then(() => browser.open(app)),
    again: () => leave().then(() => browser.open(app)),
    back: () => leave().then(() => browser.goBack()),
    reload: () => browser.run('location.reload()', 'page'),
  }
  for (const [word, comeBack] of Object.entries(waysBack)) {
    await user.tap('main button', 'Edit')
    await user.write('[contenteditable=true]', '', ` ${word}`)
    await comeBack()
    if (word === 'back' && (await isAsLeft())) {
      await user.tap('main button', 'Preview')
    } else {
      await user.see('button', 'New chat')
      await openModule('Notes')
      await user.tap('main button', 'Trees')
    }
    await user.see('main', word)
  }
}

/** Waits until the film has shown several pictures: some browsers stop after the first. */
async function seeMoving(browser: Browser): Promise<void> {
  const pictures = new Set<unknown>()
  const look = `
    const pen = document.createElement('canvas').getContext('2d')
    pen.drawImage(document.querySelector('video'), 0, 0, 300, 150)
    return pen.canvas.toDataURL()`
  await eventually(
    async () => {
      const picture = await browser.run(look, 'page').catch(() => null)
      if (picture) pictures.add(picture)
      return pictures.size > 4
    },
    () => `Nobody could see more than ${pictures.size} pictures of the film`,
  )
}
