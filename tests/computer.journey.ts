import type { Page } from '@playwright/test'
import { DEMO_PASSWORD, signInTo } from '../server/test-server'
import {
  answerQuestion,
  button,
  editQuestion,
  expect,
  openModule,
  playMicrophone,
  signIn,
  test,
  withholdLastWords,
} from './orbel-app'

async function openTask(page: Page, computer: string, task: string): Promise<void> {
  await page.getByRole('tab', { name: 'Computer' }).click()
  await page.getByRole('button', { name: computer }).click()
  await page.getByRole('button', { name: task }).click()
}

async function write(page: Page, text: string): Promise<void> {
  await page.locator('.m-composer-idle').tap()
  await page.getByRole('textbox').fill(text)
  await button(page, '发送').tap()
}

test('a computer asks for its password, and then does what it is told', async ({ page }) => {
  await signIn(page)
  await page.getByRole('tab', { name: 'Computer' }).tap()
  await page.getByRole('button', { name: 'Office PC' }).tap()
  const password = page.getByRole('textbox', { name: '访问密码' })
  await password.fill('guess')
  await password.press('Enter')
  await expect(page.getByRole('alert')).toBeVisible()
  await expect(password).toBeFocused()
  await password.fill(DEMO_PASSWORD)
  await password.press('Enter')
  await page.getByRole('button', { name: 'Invoices of the quarter' }).tap()
  // Who can't see the reply hears it.
  const readOut = page.getByRole('status').getByText(/scripted model/)
  await Promise.all([readOut.waitFor({ state: 'attached' }), write(page, 'Hello')])
  await expect(page.getByRole('paragraph').getByText(/scripted model/)).toBeVisible()

  // The link ends where nobody looks at it. The phone kept the key, and does not ask again.
  await page.goBack()
  await openModule(page, 'Notes')
  await openModule(page, 'Chat')
  await page.getByRole('button', { name: 'Invoices of the quarter' }).tap()
  await expect(page.getByRole('paragraph').getByText(/scripted model/)).toBeVisible()
})

test('the agent on a computer asks before it acts, and shows what it wrote', async ({ page }) => {
  await signIn(page)
  await openTask(page, 'Studio Mac', 'Ideas for Saturday')
  await write(page, '/play permission')
  const question = page.getByRole('alertdialog')
  for (const operation of ['write', 'write', 'network', 'command']) {
    await expect(question).toContainText(operation, { ignoreCase: true })
    await answerQuestion(question, 'Allow once')
  }
  await expect(question).toBeHidden()

  await write(page, '/play files')
  await page.getByRole('button', { name: /^\d+ files$/ }).tap()
  await page.getByRole('button', { name: /notes\.txt/ }).tap()
  const file = page.getByRole('dialog')
  await expect(file).toContainText('Bring the umbrella.')
  await page.goBack()
  await expect(file).toBeHidden()

  // Phones throw away the page of an app that waits, and load it again.
  await page.reload()
  await expect(page.getByRole('button', { name: /^\d+ files$/ })).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('button', { name: 'Ideas for Saturday' })).toBeVisible()
})

test('whoever comes back from a task finds the list where they left it', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 500 })
  await signIn(page)
  await openTask(page, 'Studio Mac', 'Ideas for Saturday')
  await expect(page.locator('.m-composer')).toBeVisible()
  await page.goBack()
  const task = page.getByRole('button', { name: 'Ideas for Saturday' })
  await expect(task).toBeInViewport()
  await expect(task).toBeFocused()

  const otherComputer = page.getByRole('menuitem', { name: 'Office PC' })
  for (const close of [() => page.goBack(), () => page.keyboard.press('Escape')]) {
    await button(page, 'Switch computer').tap()
    await expect(otherComputer).toBeVisible()
    await close()
    await expect(otherComputer).toBeHidden()
    await expect(task).toBeVisible()
  }
})

test('what waits for a busy computer is safe from an edit of what was said before', async ({
  page,
  server,
}) => {
  await signIn(page)
  await openTask(page, 'Studio Mac', 'Ideas for Saturday')
  await write(page, 'Hello')
  const edit = button(page, 'Edit and regenerate')
  await expect(edit).toBeVisible()
  const computer = await signInTo(server)
  await computer.send('POST', '/api/faults/computer', { do: 'busy', ms: 600_000 })
  await write(page, 'And on Sunday?')
  const waiting = page.locator('.m-queued')
  await expect(waiting).toContainText('空闲后自动发送')
  await expect(edit).toBeHidden()
  await waiting.getByRole('button', { name: '取消' }).tap()
  await expect(edit).toBeVisible()
})

test('an edit that the user takes back opens where they can see it', async ({ page, server }) => {
  await signIn(page)
  await openTask(page, 'Studio Mac', 'Ideas for Saturday')
  await write(page, '/play long 20')
  await expect(page.locator('.m-message.is-assistant')).toContainText('footbridge')
  await editQuestion(page)
  await page.getByRole('textbox').fill('Only one walk')
  const computer = await signInTo(server)
  await computer.send('POST', '/api/faults/computer', { do: 'busy', ms: 600_000 })
  page.once('dialog', (question) => question.accept())
  await button(page, '发送').tap()
  await page.locator('.m-queued').getByRole('button', { name: '编辑' }).tap()
  await expect(page.getByRole('textbox')).toHaveValue('Only one walk')
  await expect(page.getByRole('textbox')).toBeInViewport()
  // Phones throw away the page of an app that waits, and the form with it.
  await page.getByRole('textbox').pressSequentially(' and a swim')
  await page.reload()
  await expect(page.locator('.m-composer')).toContainText('Only one walk and a swim')
})

test('a computer is there again as soon as the network is', async ({ page, context, server }) => {
  await page.clock.install()
  await signIn(page)
  await openTask(page, 'Studio Mac', 'Ideas for Saturday')
  const line = await signInTo(server)
  await context.setOffline(true)
  await line.send('POST', '/api/faults/computer', { do: 'cut' })
  await expect(page.locator('.m-composer')).toContainText('offline')
  // The link would try again by itself, but the pause before that grows.
  await page.clock.pauseAt(Date.now() + 60_000)
  await context.setOffline(false)
  await expect(page.locator('.m-composer')).not.toContainText('offline')
})

test.describe('while an agent writes', () => {
  test.use({ modelPace: 1, viewport: { width: 1280, height: 800 } })

  test('the user stops it, lets it go on, and asks anew', async ({ page }) => {
    await signIn(page)
    await openTask(page, 'Studio Mac', 'Ideas for Saturday')
    // So long that it is not over before a slow machine has pressed all these buttons.
    await write(page, '/play long 600')
    const reply = page.locator('.m-message.is-assistant')
    await expect(reply).toContainText('river')
    await write(page, 'And on Sunday?')
    await write(page, 'And on Monday?')
    const waiting = page.locator('.m-queued')
    for (const text of ['And on Monday?', 'And on Sunday?\nAnd on Monday?']) {
      await waiting.last().getByRole('button', { name: '编辑' }).tap()
      await expect(page.getByRole('textbox')).toHaveValue(text)
      await expect(page.getByRole('textbox')).toBeFocused()
    }
    await page.keyboard.type(' Or Tuesday?')
    await expect(page.getByRole('textbox')).toHaveValue(/Monday\? Or Tuesday\?$/)
    await page.getByRole('textbox').fill('')
    await page.locator('.m-composer').getByRole('button', { name: '停止' }).tap()
    await page.getByText('点击继续回复').tap()
    await expect(reply).toContainText('you are there.')

    await editQuestion(page)
    await page.getByRole('textbox', { name: 'Edit and regenerate' }).fill('Hello')
    page.once('dialog', (question) => question.accept())
    await page.locator('.m-message-edit').getByRole('button', { name: '发送' }).tap()
    await expect(reply).toContainText('scripted model')
    await expect(page.getByText('/play long 600')).toBeHidden()
  })

  test('what the user says just before they leave the computers arrives in its task', async ({
    page,
  }) => {
    await page.addInitScript(playMicrophone)
    await withholdLastWords(page)
    await signIn(page)
    await openTask(page, 'Studio Mac', 'Ideas for Saturday')
    await button(page, 'Voice input').tap()
    await page.getByText('Hold to talk').hover()
    await page.mouse.down()
    await expect(page.getByText('What should I')).toBeVisible()
    await page.mouse.up()
    await page.getByRole('tab', { name: 'This device' }).tap()
    await openTask(page, 'Studio Mac', 'Ideas for Saturday')
    await expect(page.locator('.m-message.is-user')).toContainText('What should I')
  })

  test('what waits for the end of a reply goes out though the app was killed', async ({
    page,
    context,
  }) => {
    await signIn(page)
    await openTask(page, 'Studio Mac', 'Ideas for Saturday')
    await write(page, '/play long 600')
    await expect(page.locator('.m-message.is-assistant')).toContainText('river')
    await write(page, 'And on Sunday?')
    await expect(page.locator('.m-queued')).toContainText('And on Sunday?')
    await page.close()

    const next = await context.newPage()
    await next.goto('/')
    await openTask(next, 'Studio Mac', 'Ideas for Saturday')
    await expect(next.locator('.m-queued')).toContainText('And on Sunday?')

    // What is done in another tab counts in this one, too.
    const other = await context.newPage()
    await other.goto('/')
    await button(other, 'Use it here').tap()
    await openTask(other, 'Studio Mac', 'Ideas for Saturday')
    await other.locator('.m-queued').getByRole('button', { name: '取消' }).tap()
    await write(other, 'And on Monday?')
    await expect(other.locator('.m-queued')).toContainText('And on Monday?')
    await button(next, 'Use it here').tap()
    await expect(next.locator('.m-queued')).toContainText('And on Monday?')

    await next.locator('.m-composer').getByRole('button', { name: '停止' }).tap()
    await expect(next.locator('.m-queued')).toBeHidden()
    await expect(next.getByText('And on Monday?')).toBeVisible()
    await expect(next.getByText('And on Sunday?')).toBeHidden()
  })
})
