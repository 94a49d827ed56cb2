import type { Locator, Page } from '@playwright/test'
import { packageOf, smallProgram } from '../../server/miniprog/test-programs'
import { DEMO_PASSWORD } from '../../server/test-server'
import { act, backToList, openRow, openSyncedNotes, row, tapInList } from '../notes-app'
import {
  answerProgram,
  answerQuestion,
  button,
  expect,
  openModule,
  signIn,
  write,
} from '../orbel-app'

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

const PHOTO = {
  name: 'sea.svg',
  mimeType: 'image/svg+xml',
  buffer: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600"/>'),
}

async function chooseFile(page: Page, opener: Locator, file: typeof PHOTO): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  await opener.tap()
  await (await chooser).setFiles(file)
}

async function openEntry(page: Page, name: string, content: Locator): Promise<void> {
  await openRow(page, name)
  await expect(content).toBeVisible()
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
    await chooseFile(page, page.getByRole('dialog').getByRole('button', { name: 'Photos' }), PHOTO)
    await expect(button(page, 'Remove image')).toBeVisible()
    await look('a message with a picture')
    await page.getByRole('button', { name: /Choose model/ }).tap()
    await look('models')
    await page.keyboard.press('Escape')
    await button(page, 'Send').tap()
    // Until the server has it, the message may be drawn anew under the finger.
    await expect(
      page.getByRole('article').filter({ hasText: 'Your picture arrived' }),
    ).toBeVisible()
    await button(page, 'sea.jpg').tap()
    await expect(page.getByRole('dialog').getByRole('img')).toBeVisible()
    await look('a picture over a chat')
    await page.keyboard.press('Escape')
    await button(page, 'Voice input').tap()
    await expect(page.getByText('Hold to talk')).toBeVisible()
    await look('a message to be spoken')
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
    await write(page, '/play job')
    await expect(button(page, 'Stop generation')).toBeHidden()
    await button(page, 'Chat details').tap()
    await look('details of a chat that has delivered')
    await page.keyboard.press('Escape')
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
    await button(page, 'Connect WeChat').tap()
    await expect(page.getByAltText('QR code to scan with WeChat')).toBeVisible()
    await look('a code to scan with WeChat')
    for (const name of ['Feishu', 'Paperclip']) {
      await choice(page, name).check()
      await look(`connectors: ${name}`)
    }
    await choice(page, 'Paperclip').check()
    await tab(page, 'Overview').tap()
    await button(page, 'Edit avatar').tap()
    await look('the face of an orbel')
  },

  async 'an orbel at work'(page, look) {
    await signIn(page, 'local')
    await button(page, 'New chat').first().tap()
    await write(page, '/play note')
    await expect(page.getByRole('dialog')).toBeVisible()
    await look('a chat asks for a permission')
    await answerQuestion(page.getByRole('dialog'), 'Allow once')
    await expect(button(page, 'Stop generation')).toBeHidden()
    await button(page, 'Chat details').tap()
    await look('details of a chat on the device')
    await page.keyboard.press('Escape')
    await page.context().setOffline(true)
    await expect(page.getByText(/^Network unavailable/)).toBeVisible()
    await look('without a connection')
    await page.context().setOffline(false)
    await write(page, 'My key is ghp_abcdefghijklmnopqrstuvwxyz0123456789')
    await expect(page.getByRole('dialog')).toBeVisible()
    await look('a secret in a message')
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
    const writeThere = async (text: string) => {
      await page.locator('.m-composer-idle').tap()
      await page.getByRole('textbox').fill(text)
      await button(page, '发送').tap()
    }
    await writeThere('/play files')
    await page.getByRole('button', { name: /^\d+ files$/ }).tap()
    await look('files of a computer')
    await page.getByRole('button', { name: /notes\.txt/ }).tap()
    await expect(page.getByRole('dialog')).toContainText('umbrella')
    await look('a file of a computer')
    await page.keyboard.press('Escape')
    await writeThere('/play permission')
    await expect(page.getByRole('alertdialog')).toBeVisible()
    await look('a computer asks for a permission')
  },

  async notes(page, look) {
    await openSyncedNotes(page)
    await look('notes')
    await button(page, 'New note').tap()
    await look('a new note')
    await button(page, 'Cancel').tap()
    await tapInList(row(page, 'Welcome').getByRole('button', { name: 'More' }))
    await expect(page.getByRole('dialog')).toBeVisible()
    await look('what can be done with a note')
    await page.getByRole('dialog').getByRole('button', { name: 'Move' }).tap()
    await look('where a note moves to')
    await page.keyboard.press('Escape')
    await act(page, 'Welcome', 'Rename')
    await expect(page.getByRole('dialog').getByRole('textbox')).toBeVisible()
    await look('another name for a note')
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
    await openEntry(page, 'Lake weekend', page.getByRole('cell').first())
    await button(page, 'Edit').tap()
    await page.locator('.cm-live-table td').first().click({ button: 'right' })
    await expect(page.getByRole('menu')).toBeVisible()
    await look('what can be done with a table')
    await page.keyboard.press('Escape')
    await backToList(page)
    await openEntry(page, '渡轮时刻表', page.locator('.m-pdf canvas').first())
    await look('a PDF')
    await backToList(page)
    await openEntry(page, 'Pictures', row(page, 'the island'))
    await openEntry(page, 'the island', page.locator('.m-media img'))
    await look('a picture')
    await backToList(page)
    await button(page, 'Quick open').tap()
    await expect(page.getByPlaceholder('Open note…')).toBeVisible()
    await look('the way to a note')
    await page.keyboard.press('Escape')
    // They are still open there, where the sync was turned on.
    await openModule(page, 'Settings')
    await expect(page.getByRole('switch', { name: 'Sync', exact: true })).toBeChecked()
    await look('settings: notes that are synced')
  },

  async 'mini programs'(page, look) {
    await signIn(page)
    await openModule(page, 'Mini programs')
    await expect(page.getByRole('button', { name: /^Places/ })).toBeVisible()
    await look('mini programs')
    await button(page, 'New or import').tap()
    await look('a new mini program')
    await page.keyboard.press('Escape')
    for (const version of ['1.0.0', '1.1.0']) {
      await button(page, 'New or import').tap()
      await chooseFile(page, page.getByRole('menuitem', { name: /Import/ }), {
        name: 'greeter.opk',
        mimeType: 'application/zip',
        buffer: Buffer.from(packageOf(smallProgram('Greeter', { version }))),
      })
      await expect(page.getByText(/Imported “Greeter”|New v1.1.0/)).toBeVisible()
    }
    await look('a mini program to be replaced')
    await page.keyboard.press('Escape')
    for (const name of ['Places', 'Habits', 'Units']) {
      await page.getByRole('button', { name: new RegExp(`^${name}`) }).tap()
      await expect(page.getByRole('alertdialog')).toBeVisible()
      await look(`${name} asks to run`)
      await answerProgram(page, 'Run here')
      const program = page.frameLocator(`iframe[title="${name}"]`)
      await expect(program.frameLocator('iframe').locator('body')).toBeVisible()
      if (name === 'Places') {
        await look('a mini program asks for a right')
        await answerProgram(page, 'Allow')
      }
      await look(`${name} runs`)
      // A page keeps the colours that it was opened with: here, those that were looked at last.
      await page.emulateMedia({ colorScheme: 'light' })
      await expect(page.locator('html')).toHaveAttribute('data-theme', 'light')
      await button(page, 'Reload').tap()
      await expect(program.locator('html')).toHaveAttribute('data-theme', 'light')
      await look(`${name} runs in light`)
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
      } else if (name === 'About me') {
        await button(page, 'More').first().tap()
        await look('what can be done with a card')
        await button(page, 'Edit').first().tap()
        await look('a card being edited')
      }
      await button(page, 'Back').tap()
    }
  },
}
