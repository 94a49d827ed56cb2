import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import '@/foundation/styles/index.css'
import { ClientProvider } from '@/client/ClientProvider'
import type { MobileClient } from '@/client/mobile-client'
import { I18nProvider } from '@/foundation/i18n/I18nProvider'
import { MobileLoginPage } from './MobileLoginPage'

const PHONE = '13800138000'
const BLOCKED = {
  error: 'Version too old',
  code: 'CLIENT_VERSION_BLOCKED',
  versionPolicy: {
    level: 'blocked',
    minVersion: '9.0.0',
    title: 'Please update',
    message: 'Version too old',
  },
}

let confirm: ReturnType<typeof vi.spyOn>

beforeEach(() => {
  localStorage.clear()
  confirm = vi.spyOn(window, 'confirm').mockReturnValue(true)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** The page before a server that knows nobody, unless the test says otherwise. */
async function openPage(answers: Partial<Record<keyof MobileClient, unknown>> = {}) {
  const login = vi.fn(async () => ({ error: 'Wrong username or password' }))
  const client = {
    getServerUrl: () => 'https://orbel.example',
    getEnvConfig: async () => ({ currentEnvironment: 'prod', environments: {}, isDev: false }),
    getRegisterOptions: async () => ({ methods: ['phone', 'email'], sms: true }),
    login,
    sendLoginSms: vi.fn(async () => ({})),
    ...answers,
  }
  const screen = await render(
    <ClientProvider client={client as unknown as MobileClient}>
      <I18nProvider initialLocale={{ preference: 'en', resolved: 'en' }}>
        <MobileLoginPage />
      </I18nProvider>
    </ClientProvider>,
  )
  return { login, ...screen }
}

const field = (name: string) => page.getByRole('textbox', { name, exact: true })
const passwordField = (name = 'Password') => page.getByLabelText(name, { exact: true }).last()
const button = (name: string) => page.getByRole('button', { name, exact: true })
const method = (name: string) => page.getByRole('radio', { name })
const alert = () => page.getByRole('alert')

async function typePassword(username: string, password: string) {
  await method('Password').click()
  await field('Username or email').fill(username)
  await passwordField().fill(password)
  await userEvent.keyboard('{Enter}')
}

test('sends nothing before the user agrees to the terms, and asks only once', async () => {
  confirm.mockReturnValueOnce(false)
  const { login } = await openPage()
  await typePassword('rain', 'secret')
  await expect.poll(() => confirm.mock.calls.length).toBe(1)
  expect(login).not.toHaveBeenCalled()
  await expect.element(alert()).not.toBeInTheDocument()

  await button('Sign in').click()
  await expect.element(alert()).toHaveTextContent('Wrong username or password')
  await expect.element(page.getByRole('checkbox')).toBeChecked()
  await passwordField().fill('secret')
  await button('Sign in').click()
  await expect.poll(() => login.mock.calls).toEqual(Array(2).fill(['rain', 'secret']))
  expect(confirm).toHaveBeenCalledTimes(2)
})

test('a wrong password keeps the name, and the password can be typed at once', async () => {
  await openPage()
  await typePassword('rain', 'wrong')
  await expect.element(alert()).toBeVisible()
  await expect.element(field('Username or email')).toHaveValue('rain')
  await expect.element(passwordField()).toHaveValue('')
  await expect.element(passwordField()).toHaveFocus()
})

test('an error moves no field, and a keyboard covers none that is in use', async () => {
  await openPage()
  await method('Password').click()
  const topOf = (element: Element) => element.getBoundingClientRect().top
  const before = topOf(passwordField().element())
  await typePassword('rain', 'wrong')
  await expect.element(alert()).toBeVisible()
  expect(topOf(passwordField().element())).toBe(before)

  await button('Create an account').click()
  await passwordField('Confirm password').click()
  await page.viewport(390, 300)
  try {
    await expect.element(passwordField('Confirm password')).toBeInViewport({ ratio: 1 })
  } finally {
    await page.viewport(390, 844)
  }
})

test('a code may be asked for once a minute, and is what comes next', async () => {
  const loginWithSms = vi.fn(async () => ({ user: { username: 'rain' } }))
  const { unmount } = await openPage({ loginWithSms })
  await field('Mobile number').fill(' +86 123-4567 8901')
  await expect.element(field('Mobile number')).toHaveValue('12345678901')
  await expect.element(button('Get code')).toBeDisabled()
  await field('Mobile number').fill(PHONE)
  await button('Get code').click()
  await expect.element(page.getByRole('status')).toHaveTextContent('Code sent.')
  await expect.element(page.getByRole('button', { name: /Resend in/ })).toBeDisabled()
  await expect.element(field('SMS code')).toHaveFocus()

  await userEvent.keyboard('123456{Enter}')
  await expect.poll(() => loginWithSms.mock.calls).toEqual([[PHONE, '123456']])
  await unmount()
  await openPage()
  await expect.element(field('Mobile number')).toHaveValue(PHONE)
  await method('Password').click()
  await expect.element(field('Username or email')).toHaveValue('rain')
})

test('a server that sends no codes leaves the password, also the next time', async () => {
  const unsupported = { error: 'Not found', code: 'SMS_LOGIN_UNSUPPORTED' }
  const { unmount } = await openPage({ sendLoginSms: async () => unsupported })
  await field('Mobile number').fill(PHONE)
  await button('Get code').click()
  await expect.element(alert()).toHaveTextContent("doesn't support sign-in by code")
  await expect.element(method('Password')).toBeChecked()
  await unmount()
  await openPage()
  await expect.element(method('Password')).toBeChecked()
})

test('what the server offers late moves nothing, and takes no form away', async () => {
  let answer = () => {}
  const offered = new Promise((resolve) => {
    answer = () => resolve({ methods: ['phone', 'email'], sms: true })
  })
  await openPage({ getRegisterOptions: () => offered })
  const name = field('Username or email')
  await expect.element(name).toHaveFocus()
  const { top } = name.element().getBoundingClientRect()
  answer()
  await expect.element(method('Password')).toBeChecked()
  await expect.element(name).toHaveFocus()
  expect(name.element().getBoundingClientRect().top).toBe(top)
})

test('an unknown number leads to its registration, and that signs in', async () => {
  const unknown = { error: 'No account yet', code: 'PHONE_NOT_REGISTERED' }
  const registerWithPhone = vi.fn(async () => ({}))
  const { login } = await openPage({ sendLoginSms: async () => unknown, registerWithPhone })
  await field('Mobile number').fill(PHONE)
  await button('Get code').click()
  await alert().getByRole('button', { name: 'Create an account' }).click()

  await expect.element(field('Mobile number')).toHaveValue(PHONE)
  await field('SMS code').fill('123456')
  await field('Username').fill(' rain ')
  await passwordField().fill(' secret ')
  await passwordField('Confirm password').fill('secret')
  await button('Sign up').click()
  await expect.element(page.getByText("The passwords don't match.")).toBeVisible()
  expect(registerWithPhone).not.toHaveBeenCalled()

  await passwordField('Confirm password').fill(' secret ')
  await button('Sign up').click()
  await expect.element(alert()).toHaveTextContent('Wrong username or password')
  expect(login).toHaveBeenCalledWith('rain', ' secret ')
  await method('Password').click()
  await expect.element(field('Username or email')).toHaveValue('rain')
})

test('says why a version is not let in any more', async () => {
  await openPage({ login: async () => BLOCKED })
  await typePassword('rain', 'secret')
  const dialog = page.getByRole('dialog', { name: 'Please update' })
  await expect.element(dialog.getByText('Version too old')).toBeVisible()
  await dialog.getByRole('button', { name: 'Close' }).click()
  await expect.element(dialog).not.toBeInTheDocument()
  await expect.element(alert()).not.toBeInTheDocument()
})

async function registerByEmail() {
  await button('Create an account').click()
  await method('Email').click()
  await field('Username').fill('rain')
  await field('Email').fill('rain@orbel.example')
  await passwordField().fill('secret')
  await passwordField('Confirm password').fill('secret')
  await button('Sign up').click()
}

test('an email address is confirmed by a mail, which can be sent again three times', async () => {
  const resendActivation = vi.fn(async () => ({}))
  await openPage({ registerWithEmail: async () => ({ emailSent: false }), resendActivation })
  await registerByEmail()
  await expect.element(page.getByText(/activation link to rain@orbel.example/)).toBeVisible()
  await expect.element(page.getByText(/activation email hasn't been sent/)).toBeVisible()

  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  for (let resends = 1; resends <= 3; resends++) {
    await button('Resend email').click()
    await expect.element(button('Resend in 60s')).toBeDisabled()
    const sentAt = Date.now()
    vi.setSystemTime(sentAt - 3_600_000)
    await vi.advanceTimersByTimeAsync(1000)
    await expect.element(button('Resend in 59s')).toBeDisabled()
    vi.setSystemTime(sentAt)
    // In the app with the mails, this one's timers stand still.
    vi.setSystemTime(Date.now() + 58_000)
    await vi.advanceTimersByTimeAsync(1000)
    await expect.element(button('Resend in 1s')).toBeDisabled()
    await vi.advanceTimersByTimeAsync(1000)
  }
  await expect.element(button('Resend email')).toBeDisabled()
  await expect.element(page.getByRole('status')).toHaveTextContent('too many times')
  expect(resendActivation.mock.calls).toEqual(Array(3).fill(['rain@orbel.example']))
})

test.each([
  ['Phones only', 'Phones only'],
  ['HTTP 403', 'Only phone registration is available.'],
])('without registration by email (%s), the form goes on with the phone', async (error, told) => {
  const refused = { error, code: 'EMAIL_REGISTRATION_DISABLED' }
  await openPage({ registerWithEmail: async () => refused })
  await registerByEmail()
  await expect.element(alert()).toHaveTextContent(told)
  await expect.element(field('Mobile number')).toBeVisible()
  await expect.element(method('Phone')).not.toBeInTheDocument()
  await expect.element(passwordField()).toHaveValue('secret')
})

test.each([
  ['prod', null],
  ['dev', 'Development (Dev)'],
])('names the server of the environment %s: %s', async (currentEnvironment, label) => {
  await openPage({ getEnvConfig: async () => ({ currentEnvironment, environments: {} }) })
  await expect.element(button('Sign in')).toBeVisible()
  const banner = page.getByText(/Production|Development/)
  if (label) await expect.element(banner).toHaveTextContent(label)
  else await expect.element(banner).not.toBeInTheDocument()
})
