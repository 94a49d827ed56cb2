import type { Page } from '@playwright/test'
import { DEMO_PASSWORD } from '../server/test-server'
import { answerQuestion, expect, openModule, signIn, test } from './orbel-app'

test('a wrong password costs only the password, and a reload stays signed in', async ({ page }) => {
  await page.goto('/')
  await page.getByRole('radio', { name: 'Password' }).check()
  await page.getByRole('checkbox').check()
  await page.getByPlaceholder('Username').fill('demo')
  await page.getByPlaceholder('Password').fill('wrong')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('alert')).toHaveText('Wrong username or password')
  await expect(page.getByPlaceholder('Username')).toHaveValue('demo')
  await expect(page.getByPlaceholder('Password')).toBeFocused()

  const answer = page.waitForResponse('**/api/client/login')
  await page.keyboard.type(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  const { accessToken, liteLlmKey } = await (await answer).json()
  await expect(page.getByRole('navigation')).toBeVisible()
  await page.reload()
  await expect(page.getByRole('navigation')).toBeVisible()

  const stored = await page.evaluate(() => JSON.stringify([{ ...localStorage }, document.cookie]))
  expect(stored, 'The access token lies in the clear').not.toContain(accessToken)
  expect(stored, 'The model key lies in the clear').not.toContain(liteLlmKey)
})

test('a code sent to the phone signs in', async ({ page, smsCode }) => {
  const phone = '13800138000'
  await page.goto('/')
  await page.getByPlaceholder('Mobile number').fill(phone)
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'Get code' }).tap()
  await expect(page.getByRole('button', { name: /^Resend in \d+/ })).toBeDisabled()
  await expect(page.getByPlaceholder('SMS code')).toBeFocused()
  await page.keyboard.type(smsCode(phone) ?? 'no code came')
  await page.getByRole('button', { name: 'Sign in', exact: true }).tap()
  await openModule(page, 'Settings')
  await expect(page.getByText('demo', { exact: true })).toBeVisible()

  await page.getByRole('button', { name: 'Sign out' }).tap()
  await page.getByRole('radio', { name: 'Password' }).check()
  await expect(page.getByPlaceholder('Username')).toHaveValue('demo')
})

test('an account whose token got lost opens only for its owner', async ({ page }) => {
  await signIn(page)
  await page.evaluate(() => {
    const opening = indexedDB.open('orbel-credentials')
    return new Promise((done) => {
      opening.onsuccess = () => {
        const change = opening.result.transaction('secrets', 'readwrite')
        change.objectStore('secrets').clear()
        change.oncomplete = done
      }
    })
  })
  await page.reload()
  await answerQuestion(page.getByRole('dialog'), 'Sign in again')

  await page.getByRole('radio', { name: 'Password' }).check()
  await page.getByRole('checkbox').check()
  await page.getByPlaceholder('Username').fill('stranger')
  await page.getByPlaceholder('Password').fill('a guess')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('alert')).toHaveText('Wrong username or password')
  await expect(page.getByRole('navigation')).toBeHidden()
})

test('a new phone number gets an account, which is signed in at once', async ({
  page,
  smsCode,
}) => {
  const phone = '13900139000'
  await page.goto('/')
  await page.getByPlaceholder('Mobile number').fill(phone)
  await page.getByRole('button', { name: 'Create an account' }).tap()
  await page.getByLabel('Username').fill('rain')
  await page.goBack()
  await expect(page.getByRole('button', { name: 'Sign in', exact: true })).toBeVisible()
  await expect(page.getByPlaceholder('Mobile number')).toHaveValue(phone)
  await page.getByRole('button', { name: 'Create an account' }).tap()
  await page.getByRole('checkbox').check()
  await page.getByLabel('Mobile number').fill(phone)
  await page.getByRole('button', { name: 'Get code' }).tap()
  await expect(page.getByRole('status')).toBeVisible()
  await page.getByLabel('SMS code').fill(smsCode(phone) ?? 'no code came')
  await expect(page.getByLabel('Username')).toHaveValue('rain')
  await page.getByLabel('Password', { exact: true }).fill('a long secret')
  await page.getByLabel('Confirm password').fill('a long secret')
  await page.getByRole('button', { name: 'Sign up' }).tap()

  const title = page.getByRole('heading', { level: 1 })
  await page.getByRole('button', { name: 'New chat' }).first().tap()
  await expect(title).toHaveText('New chat')
  await page.goBack()
  await expect(title).toHaveText('Chat')
  await openModule(page, 'Settings')
  await expect(page.getByText('rain', { exact: true })).toBeVisible()
})

test('after a sign-out the next account sees nothing of the first', async ({ page }) => {
  const chat = page.getByText('Pay off part of the loan early?')
  await signIn(page)
  await chat.first().tap()
  await expect(page.getByText('nine months earlier', { exact: true })).toBeVisible()
  await page.getByRole('button', { name: 'Chats' }).tap()
  await openModule(page, 'Settings')
  await page.getByRole('button', { name: 'Sign out' }).tap()
  await expect(page.getByPlaceholder('Username')).toHaveValue('demo')

  await signIn(page, 'local')
  await expect(page.getByRole('heading', { name: 'Chat', exact: true })).toBeVisible()
  await expect(page.getByRole('button', { name: 'New chat' }).first()).toBeVisible()
  await expect(chat).toHaveCount(0)
  await openModule(page, 'Settings')
  await expect(page.getByText('local', { exact: true })).toBeVisible()
})

test('a second tab says that Orbel is open in another one, and takes it over', async ({
  page,
  context,
}) => {
  // On a slow server the form begins with another way to sign in.
  const formOf = (tab: Page) => tab.getByRole('textbox').first()
  await page.goto('/')
  await expect(formOf(page)).toBeVisible()
  const other = await context.newPage()
  await other.goto('/')
  await expect(other.getByText('Orbel is open in another tab')).toBeVisible()
  await expect(
    other.getByRole('img', { name: 'Orbel' }),
    'The start mark is in its way',
  ).toBeHidden()
  const moving = await other.evaluate(() => document.getAnimations().length)
  expect(moving, 'What nobody sees keeps the processor busy').toBe(0)
  await other.getByRole('button', { name: 'Use it here' }).tap()
  await expect(formOf(other)).toBeVisible()
  await expect(page.getByText('Orbel is open in another tab')).toBeVisible()
})

test.describe('on a computer', () => {
  test.use({ viewport: { width: 1280, height: 800 }, hasTouch: false })

  test('the keyboard alone signs in, and the list of chats stays beside the open one', async ({
    page,
  }) => {
    page.on('dialog', (question) => question.accept())
    await page.goto('/')
    await expect(page.getByPlaceholder('Mobile number')).toBeFocused()
    await page.keyboard.press('Shift+Tab')
    await page.keyboard.press('ArrowRight')
    await expect(page.getByPlaceholder('Username')).toBeFocused()
    await page.keyboard.type('demo')
    await page.keyboard.press('Tab')
    await page.keyboard.type(DEMO_PASSWORD)
    await page.keyboard.press('Enter')

    const listed = page.getByRole('main').getByText('Three days in Lisbon').first()
    await listed.click()
    await expect(page.getByRole('banner')).toContainText('Three days in Lisbon')
    await expect(listed).toBeVisible()
  })
})
