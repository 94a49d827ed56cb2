import type { Locator, Page } from '@playwright/test'
import { DEMO_PASSWORD } from '../../server/test-server'
import { backToList, openSyncedNotes, row } from '../notes-app'
import { answerProgram, button, expect, openModule, signIn, write } from '../orbel-app'

/** Called wherever a screen is whole. */
export type Look = (screen: string) => Promise<void>

type Walk = (page: Page, look: Look) => Promise<void>

const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })
const choice = (page: Page, name: string) => page.getByRole('radio', { name, exact: true })
const chat = (page: Page, title: string) => page.locator('.m-session-row', { hasText: title })
const inMain = (page: Page, name: string) =>
  page.getByRole('main').getByRole('button', { name, exact: true })

async function startChat(page: Page): Promise<void> {
  await signIn(page)
  await button(page, 'New chat').first().tap()
}

/** The app ignores the second half of a double tap, and may take this one for it. */
async function openEntry(page: Page, name: string, content: Locator): Promise<void> {
  const entry = row(page, name).getByRole('button', { name }).first()
  await expect(async () => {
    if (await entry.isVisible()) await entry.tap({ timeout: 1000 })
    await expect(content).toBeVisible({ timeout: 2000 })
  }).toPass()
}

/** Ways through the app that together pass all its screens. */
export const WALKS: Record<string, Walk> = {
  async 'signing in'(page, look) {
    await page.goto('/')
    await expect(page.getByPlaceholder('Mobile number')).toBeVisible()
    await look('sign in with a code')
    await choice(page, 'Password').check()
    await look('sign in with a password')
    await button(page, 'Create an account').tap()
    await expect(button(page, 'Sign up')).toBeVisible()
    await look('create an account')
    await signIn(page, 'demo', DEMO_PASSWORD, '/s/bread-without-kneading?fork=1')
    await expect(page.getByRole('dialog')).toBeVisible()
    await look('a shared chat')
  },

  async 'chats and what is done with them'(page, look) {
    await signIn(page)
    await expect(chat(page, 'Lisbon')).toBeVisible()
    await look('chats')
    await chat(page, 'Lisbon').click({ button: 'right' })
    await expect(button(page, 'Archive')).toBeVisible()
    await look('what can be done with a chat')
    await button(page, 'Archive').tap()
    await button(page, 'Archived').tap()
    await expect(chat(page, 'Lisbon')).toBeVisible()
    await look('archived chats')
    await button(page, 'Archived').tap()
    await chat(page, 'Pay off').tap()
    await expect(page.getByRole('article').first()).toBeVisible()
    await look('a chat')
    await page.getByRole('banner').getByTitle('Chats').tap()
    await expect(page.getByRole('dialog')).toBeVisible()
    await look('the list of chats beside one')
    await page.keyboard.press('Escape')
    await button(page, 'Chat details').tap()
    await look('details of a chat')
  },

  async 'replies, and a new message'(page, look) {
    await startChat(page)
    await look('a new chat')
    for (const play of ['markdown', 'math', 'preview', 'think', 'tools', 'error credit']) {
      await write(page, `/play ${play}`)
      await expect(button(page, 'Stop generation')).toBeHidden()
      if (/preview|credit/.test(play)) await look(`replies: ${play}`)
    }
    await button(page, 'Add reaction').last().tap()
    await look('reactions')
    await page.keyboard.press('Escape')
    await button(page, 'Edit and regenerate').last().tap()
    await expect(page.getByRole('textbox', { name: 'Edit and regenerate' })).toBeVisible()
    await look('a message being edited')
    await button(page, 'Cancel').last().tap()
    await page.locator('.m-composer-idle').tap()
    await look('a message being written')
    await button(page, 'Photos').tap()
    await expect(page.getByRole('dialog')).toBeVisible()
    await look('what can be attached')
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: /Choose model/ }).tap()
    await look('models')
  },

  async 'files and questions of an agent'(page, look) {
    await startChat(page)
    await write(page, '/play artifact')
    await page
      .getByRole('button', { name: /^report\.md/ })
      .first()
      .tap()
    await expect(page.getByRole('dialog').getByRole('cell').first()).toBeVisible()
    await look('a file over a chat')
    await page.keyboard.press('Escape')
    await write(page, '/play pack')
    await page.getByRole('button', { name: /Postcards from the hills/ }).tap()
    const pack = page.getByRole('dialog')
    await look('a pack')
    await pack.getByRole('button', { name: 'dusk' }).tap()
    await pack.getByRole('button', { name: 'Comments' }).tap()
    await look('comments on a pack')
    await expect(async () => {
      await page.keyboard.press('Escape')
      await expect(pack).toHaveCount(0, { timeout: 1000 })
    }).toPass()
    await write(page, '/play secret')
    await expect(page.getByPlaceholder('Paste the secret here')).toBeVisible()
    await look('a question for a secret')
    await button(page, 'Cancel').tap()
    await write(page, '/play ask')
    await expect(page.getByText('Along the river')).toBeVisible()
    await look('a question')
  },

  async 'an orbel'(page, look) {
    await signIn(page)
    await button(page, 'New cloud Orbel').tap()
    await expect(page.getByLabel('Name')).toBeVisible()
    await look('a new orbel')
    await page.getByLabel('Name').fill('Theo')
    await button(page, 'Preview').tap()
    await expect(page.getByText("Hi, I'm Theo.")).toBeVisible()
    await look('preview of an orbel')
    await button(page, 'Summon').tap()
    await expect(page.getByRole('main').getByText("Hi, I'm Theo.")).toBeVisible()
    await look('the first words of an orbel')
    await button(page, 'Chats').tap()
    await page.getByRole('button', { name: /^Orbel.*Default/ }).tap()
    await button(page, 'Chat details').tap()
    await button(page, 'Orbel details').tap()
    await look('the butler')
    await page.keyboard.press('Escape')
    await page.keyboard.press('Escape')
    await button(page, 'Chats').tap()
    await page.getByRole('button', { name: /^Ada/ }).first().tap()
    await button(page, 'Chat details').tap()
    await button(page, 'Orbel details').tap()
    await look('an orbel')
    for (const name of ['Memory', 'Cards', 'Dreaming', 'Connectors']) {
      await tab(page, name).tap()
      await expect(tab(page, name)).toHaveAttribute('aria-selected', 'true')
      await look(`an orbel: ${name}`)
    }
    for (const name of ['Feishu', 'Paperclip']) {
      await choice(page, name).check()
      await look(`connectors: ${name}`)
    }
    await choice(page, 'Paperclip').check()
    await tab(page, 'Overview').tap()
    await button(page, 'Edit avatar').tap()
    await look('the face of an orbel')
  },

  async 'the cloud desktop'(page, look) {
    await signIn(page)
    await page.getByRole('button', { name: /^Ada/ }).tap()
    await write(page, '/play desktop')
    await expect(page.getByRole('timer')).toBeVisible()
    await look('a computer is handed over')
    await button(page, 'Open cloud desktop').tap()
    await expect(page.locator('.m-live-overlay.is-interactive')).toBeVisible()
    await look('the user in control of a computer')
  },

  async 'a computer'(page, look) {
    await signIn(page)
    await tab(page, 'Computer').tap()
    await expect(page.getByRole('button', { name: 'Office PC' })).toBeVisible()
    await look('computers')
    await page.getByRole('button', { name: 'Studio Mac' }).tap()
    await page.getByRole('button', { name: /^Ren/ }).first().tap()
    await expect(page.getByRole('dialog')).toBeVisible()
    await look('an orbel and its clones')
    await page.keyboard.press('Escape')
    await button(page, 'Switch computer').tap()
    await look('another computer')
    await page.getByRole('menuitem', { name: 'Office PC' }).tap()
    await expect(page.getByRole('textbox', { name: '访问密码' })).toBeVisible()
    await look('the password of a computer')
    await page.getByRole('textbox', { name: '访问密码' }).fill(DEMO_PASSWORD)
    await page.keyboard.press('Enter')
    await expect(page.getByRole('button', { name: 'Invoices of the quarter' })).toBeVisible()
    await look('tasks of a computer')
    await page.getByRole('button', { name: 'Invoices of the quarter' }).tap()
    await expect(page.locator('.m-composer-idle')).toBeVisible()
    await look('a task of a computer')
    await page.locator('.m-composer-idle').tap()
    await page.getByRole('textbox').fill('/play permission')
    await button(page, '发送').tap()
    await expect(page.getByRole('alertdialog')).toBeVisible()
    await look('a computer asks for a permission')
  },

  async notes(page, look) {
    await openSyncedNotes(page)
    await look('notes')
    await button(page, 'New note').tap()
    await look('a new note')
    await button(page, 'Cancel').tap()
    await row(page, 'Welcome').getByRole('button', { name: 'More' }).tap()
    await expect(page.getByRole('dialog')).toBeVisible()
    await look('what can be done with a note')
    await page.getByRole('dialog').getByRole('button', { name: 'Move' }).tap()
    await look('where a note moves to')
    await page.keyboard.press('Escape')
    await button(page, 'Search notes').first().tap()
    await page.getByPlaceholder('Search notes').fill('the')
    await page.keyboard.press('Enter')
    await expect(page.locator('.m-vault-hit mark').first()).toBeVisible()
    await look('found notes')
    await button(page, 'Clear search').first().tap()
    await openEntry(page, 'Trips', row(page, 'Island guide'))
    await look('a folder of notes')
    await openEntry(page, 'Island guide', page.getByText('two kilometres'))
    await look('a note')
    await button(page, 'Edit').tap()
    await expect(page.locator('.cm-content')).toBeVisible()
    await look('a note being written')
    await backToList(page)
    await openEntry(page, '渡轮时刻表', page.locator('.m-pdf canvas').first())
    await look('a PDF')
  },

  async 'mini programs'(page, look) {
    await signIn(page)
    await openModule(page, 'Mini programs')
    await expect(page.getByRole('button', { name: /^Places/ })).toBeVisible()
    await look('mini programs')
    await button(page, 'New or import').tap()
    await look('a new mini program')
    await page.keyboard.press('Escape')
    for (const name of ['Places', 'Habits', 'Units']) {
      await page.getByRole('button', { name: new RegExp(`^${name}`) }).tap()
      await expect(page.getByRole('alertdialog')).toBeVisible()
      await look(`${name} asks to run`)
      await answerProgram(page, 'Run here')
      const program = page.frameLocator(`iframe[title="${name}"]`).frameLocator('iframe')
      await expect(program.locator('body')).toBeVisible()
      if (name === 'Places') {
        await look('a mini program asks for a right')
        await answerProgram(page, 'Allow')
      }
      await look(`${name} runs`)
      if (name === 'Places') {
        await tab(page, 'Tasks').tap()
        await look('tasks of a mini program')
        await tab(page, 'Settings').tap()
        await expect(button(page, 'Delete mini program')).toBeVisible()
        await look('settings of a mini program')
        await button(page, 'Delete mini program').tap()
        await look('a mini program to be deleted')
        await page.keyboard.press('Escape')
        await tab(page, 'Debug').tap()
        await look('what a mini program did')
        await button(page, 'More').tap()
        await look('more of a mini program')
        await page.keyboard.press('Escape')
      }
      await button(page, 'All mini programs').tap()
    }
  },

  async settings(page, look) {
    await signIn(page)
    await openModule(page, 'Settings')
    await expect(inMain(page, 'Reminders')).toBeVisible()
    await look('settings')
    await page.getByRole('button', { name: /^Rewards/ }).tap()
    await expect(page.getByRole('dialog')).toBeVisible()
    await look('rewards')
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: /^A gift/ }).tap()
    await expect(page.getByRole('dialog')).toBeVisible()
    await look('a gift')
    await page.keyboard.press('Escape')
    for (const name of [
      'Chat',
      'Notes',
      'Reminders',
      'Cloud secrets',
      'About me',
      'Cloud desktop',
      'Delete Account',
    ]) {
      await inMain(page, name).tap()
      await expect(button(page, 'Back')).toBeVisible()
      await look(`settings: ${name}`)
      if (name === 'Cloud secrets') {
        await button(page, 'Add secret').tap()
        await look('a new secret')
        await button(page, 'Cancel').tap()
      }
      await button(page, 'Back').tap()
    }
  },
}
