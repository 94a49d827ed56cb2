import { packageOf, serviceOf, smallProgram } from '../server/miniprog/test-programs'
import { signInTo } from '../server/test-server'
import { button, expect, openModule, signIn, test } from './orbel-app'

test("the browser's Back closes what is open, then leaves the app", async ({ page }) => {
  const title = page.getByRole('heading', { level: 1 })
  const details = page.getByRole('complementary', { name: 'Chat details' })
  const listed = page.getByText('Three days in Lisbon').first()
  await page.goto('/api/health')
  await signIn(page)

  await listed.tap()
  for (let time = 1; time <= 3; time++) {
    await button(page, 'Chat details').tap()
    await expect(details).toBeVisible()
    await page.goBack()
    await expect(details).toBeHidden()
    await expect(title).toContainText('Lisbon')
  }
  await page.goBack()
  await expect(title).toHaveText('Chat')

  // Whoever closes a screen by its own button finds no trace of it, nor does a reload leave one.
  await openModule(page, 'Settings')
  await openModule(page, 'Chat')
  await listed.tap()
  await expect(title).toContainText('Lisbon')
  await page.reload()
  await expect(title).toHaveText('Chat')
  await page.goBack()
  await expect(page).toHaveURL(/health$/)
})

test('what is opened while a busy browser still steps back stays open', async ({ page }) => {
  await page.addInitScript(() => {
    const { traverseTo } = Navigation.prototype
    Navigation.prototype.traverseTo = function (key) {
      const committed = new Promise<NavigationHistoryEntry>((resolve, reject) => {
        setTimeout(() => traverseTo.call(this, key).finished?.then(resolve, reject), 2000)
      })
      return { committed, finished: committed }
    }
    addEventListener('popstate', () => document.documentElement.classList.add('has-stepped'))
  })
  await signIn(page)
  const listed = page.getByText('Three days in Lisbon').first()
  const title = page.getByRole('heading', { level: 1 })
  await listed.tap()
  await expect(title).toContainText('Lisbon')
  await button(page, 'Chats').tap()
  await expect(title).toHaveText('Chat')
  await listed.tap()
  await expect(page.locator('.has-stepped')).toBeVisible()
  await button(page, 'Chat details').tap()
  await expect(page.getByRole('complementary', { name: 'Chat details' })).toBeVisible()
})

test('Back still closes a chat after a mini program has turned pages of its own', async ({
  page,
  server,
}) => {
  const service = serviceOf(await signInTo(server, { deviceId: 'other-device' }))
  const content = `<button onclick="location.hash = ++count">Next</button><output></output><script>
    let count = 0
    addEventListener('hashchange', () => { document.querySelector('output').textContent = count })
  </script>`
  await service.import(packageOf({ ...smallProgram('Leaflet'), 'pages/main.html': content }))
  await signIn(page)
  await openModule(page, 'Mini programs')
  await page.getByRole('button', { name: /^Leaflet/ }).tap()
  const leaflet = page.frameLocator('iframe').frameLocator('iframe')
  for (const count of ['1', '2', '3']) {
    await leaflet.getByRole('button', { name: 'Next' }).tap()
    await expect(leaflet.getByText(count, { exact: true })).toBeVisible()
  }
  await button(page, 'All mini programs').tap()

  await openModule(page, 'Chat')
  await page.getByText('Three days in Lisbon').first().tap()
  const title = page.getByRole('heading', { level: 1 })
  await expect(title).toContainText('Lisbon')
  await page.goBack()
  await expect(title).toHaveText('Chat')
})

test('a swipe closes the open chat, and turns no page of the browser', async ({
  page,
  context,
}) => {
  await signIn(page)
  await page.getByText('Three days in Lisbon').first().tap()
  const title = page.getByRole('heading', { level: 1 })
  await expect(title).toContainText('Lisbon')

  const finger = await context.newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...x: number[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: x.map((x) => ({ x, y: 400 })) })
  await touch('touchStart', 100)
  for (let x = 110; x <= 320; x += 15) await touch('touchMove', x)
  await touch('touchEnd')
  await expect(title).toHaveText('Chat')
  // The browser would follow a moment later.
  await page.waitForTimeout(500)
  await expect(title).toHaveText('Chat')
})
