import type { Locator, Page, Route } from '@playwright/test'
import { packageOf, serviceOf, smallProgram } from '../server/miniprog/test-programs'
import { signInTo } from '../server/test-server'
import { answerProgram, button, expect, openModule, signIn, test } from './orbel-app'

/** What the author of a program has written lies two frames deep. */
const pageOf = (page: Page, name: string) =>
  page.frameLocator(`iframe[title="${name}"]`).frameLocator('iframe')

const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })

async function openProgram(page: Page, name: string) {
  await openModule(page, 'Mini programs')
  await page.getByRole('main').getByText(name, { exact: true }).tap()
  return pageOf(page, name)
}

/** Holds the entry of the mini programs, moves to one of those at hand, and lets go. */
async function followShortcut(page: Page, name: string): Promise<void> {
  const moveTo = async (target: Locator) => {
    const box = await target.boundingBox()
    if (box) await page.mouse.move(box.x + box.width / 2, box.y + box.height / 2)
  }
  await moveTo(page.getByRole('navigation').getByRole('button', { name: 'Mini programs' }))
  await page.mouse.down()
  const shortcut = page.getByRole('menuitem', { name })
  await expect(shortcut).toBeVisible()
  await moveTo(shortcut)
  await page.mouse.up()
}

test('a program opens without a connection from the second time on', async ({
  page,
  context,
  server,
}) => {
  await signIn(page)
  const units = await openProgram(page, 'Units')
  await answerProgram(page, 'Run here')
  await units.getByLabel('Amount').fill('26.2')
  await units.getByLabel('From').selectOption('mi')
  await expect(units.getByRole('button', { name: 'km kilometres' })).toContainText('42.1648')

  await button(page, 'All mini programs').tap()
  await context.setOffline(true)
  await openProgram(page, 'Units')
  await units.getByLabel('Amount').fill('100')
  await expect(units.getByRole('button', { name: 'm metres' })).toContainText('100,000')
  await expect(page.getByText(/Offline · showing the copy saved/)).toBeVisible()
  await context.setOffline(false)

  // A hotel answers everything with its own page.
  const hotel = { path: '/api/client/miniapp', status: 200, body: '<h1>Welcome</h1>', times: 1000 }
  server.faults.add(hotel)
  await button(page, 'All mini programs').tap()
  await expect(page.getByText(/Offline · showing the copy saved/)).toBeVisible()
  server.faults.clear()
  await expect(page.getByText('3 program(s)')).toBeVisible()
  server.faults.add(hotel)
  await openProgram(page, 'Units')
  await expect(units.getByLabel('Amount')).toBeVisible()
  await tab(page, 'Settings').tap()
  await button(page, 'Delete mini program').tap()
  await button(page, 'Delete with its data').tap()
  await expect(page.getByRole('status').getByText(/^Network unavailable/)).toBeVisible()
})

test('habits are ticked, and the week goes into the notes once the user allows it', async ({
  page,
  server,
}) => {
  await signIn(page)
  const habits = await openProgram(page, 'Habits')
  await answerProgram(page, 'Run here')
  await habits.getByLabel('New habit').pressSequentially('Read')
  await habits.getByLabel('New habit').press('Enter')
  await habits.getByRole('button', { name: 'Read', exact: true }).first().tap()
  await expect(habits.getByText('1 of 1 done')).toBeVisible()

  await habits.getByRole('button', { name: 'Write this week down now' }).tap()
  await answerProgram(page, 'Deny')
  await expect(page.getByText('Your notes stay as they are.')).toBeVisible()
  // What is to be written on Sunday needs the folder as well, and then nobody could be asked.
  const sundays = habits.getByLabel('Every Sunday')
  await sundays.tap()
  await answerProgram(page, 'Deny')
  await expect(sundays).not.toBeChecked()
  await habits.getByRole('button', { name: 'Write this week down now' }).tap()
  await answerProgram(page, 'Allow')
  await expect(page.getByText(/Written to Journal/)).toBeVisible()
  // What the user adds to that note, on whatever device, stays when it is written again.
  const service = serviceOf(await signInTo(server, { deviceId: 'other-device' }))
  const { data: runs } = await service.send('GET', '/apps/habits/jobs')
  const { path } = JSON.parse(runs.runs[0].resultPreview)
  const { data: week } = await service.call('habits', 'vault.read', { path })
  await service.call('habits', 'vault.write', { path, text: `${week.value}\nA good week.\n` })
  await habits.getByRole('button', { name: 'Read', exact: true }).first().tap()
  await habits.getByRole('button', { name: 'Write this week down now' }).tap()
  const noteNow = async () => (await service.call('habits', 'vault.read', { path })).data.value
  await expect.poll(noteNow).toMatch(/Read .* 0\/7 \|\n\nA good week\./)
  await habits.getByRole('button', { name: 'Read', exact: true }).first().tap()
  await expect(habits.getByText('1 of 1 done')).toBeVisible()
  await tab(page, 'Settings').tap()
  await expect(page.getByText('Journal/', { exact: true })).toBeVisible()

  // The habits could not be read: one more must not take their place.
  await button(page, 'All mini programs').tap()
  server.faults.add({ path: '/api/client/miniapp/apps/habits/call', status: 503, times: 2 })
  await openProgram(page, 'Habits')
  await habits.getByLabel('New habit').fill('Walk')
  await habits.getByRole('button', { name: 'Add' }).tap()
  await expect(habits.getByText('1 of 2 done')).toBeVisible()

  // Another device has added one; this page, which hasn't heard of it, keeps it. A failure takes back what
  // failed, and nothing that was done after it.
  const name = 'habits.json'
  const { data: list } = await service.call('habits', 'data.read', { name })
  const value = [...list.value, { id: 'swim', name: 'Swim', done: [] }]
  await service.call('habits', 'data.write', { name, value })
  let refuse = () => {}
  const refusal = new Promise<void>((resolve) => {
    refuse = resolve
  })
  const refuseLate = async (route: Route) => {
    await refusal
    await route.fulfill({ status: 503, json: { error: 'busy' } })
  }
  await page.route('**/apps/habits/call', refuseLate, { times: 1 })
  await habits.getByLabel('Read').tap()
  await expect(habits.getByText('0 of 2 done')).toBeVisible()
  await habits.getByLabel('Walk').tap()
  refuse()
  await expect(page.getByText(/^Not saved/)).toBeVisible()
  await expect(habits.getByText('2 of 3 done')).toBeVisible()

  // Whoever ticks one and leaves on a slow line finds it ticked.
  server.faults.add({ path: '/api/client/miniapp/apps/habits/call', delayMs: 1000 })
  const isSent = page.waitForRequest('**/apps/habits/call')
  await habits.getByLabel('Swim').tap()
  await isSent
  await button(page, 'All mini programs').tap()
  const habitsNow = async () => (await service.call('habits', 'data.read', { name })).data.value
  await expect.poll(habitsNow).toMatchObject([{}, {}, { name: 'Swim', done: [expect.any(String)] }])

  // What is stored is on screen before anything has been answered.
  server.faults.add({ path: '/api/client/miniapp', delayMs: 60_000, status: 503, times: 1000 })
  await openProgram(page, 'Habits')
  await expect(habits.getByLabel('New habit')).toBeVisible()
})

test('a task of a program asks the user, and its answer reaches the page', async ({
  page,
  server,
}) => {
  const service = serviceOf(await signInTo(server, { deviceId: 'other-device' }))
  const { data } = await service.send('GET', '/apps/places/settings')
  await service.send('PUT', '/apps/places/settings', { orbelId: data.orbels[0].id })
  await service.send('POST', '/apps/places/grants', { path: 'Travel', access: 'write' })
  await service.agree('places')
  const note = { path: 'Travel/Louvre, Paris.md', text: '---\nlocation: 48.86, 2.34\n---\n' }
  await service.call('places', 'vault.write', note)

  await signIn(page)
  const places = await openProgram(page, 'Places')
  const search = places.getByLabel('Search for a place')
  await search.pressSequentially('Pari')
  await expect(search).toHaveValue('Pari')
  await places.getByRole('button', { name: 'Louvre, Paris' }).tap()
  // What another device has added meanwhile joins what the user writes here.
  const draft = places.getByRole('textbox', { name: 'Note' })
  await draft.fill('At noon')
  await expect(places.getByText('Saved in your notes')).toBeVisible()
  await service.call('places', 'vault.write', {
    ...note,
    text: `${note.text}At noon\nBuy tickets\n`,
  })
  await draft.pressSequentially(', in May')
  await expect(draft).toHaveValue('At noon, in May\nBuy tickets\n')
  const noteNow = async () => (await service.call('places', 'vault.read', note)).data.value
  await expect.poll(noteNow).toBe(`${note.text}At noon, in May\nBuy tickets\n`)
  await places.getByRole('button', { name: 'Opening hours' }).tap()
  await expect(tab(page, 'Tasks')).toHaveAttribute('aria-selected', 'true')
  // The page has led there, so the tap may come too soon to be meant for it.
  await expect(async () => {
    await button(page, 'At the weekend').tap()
    await expect(button(page, 'Submit')).toBeEnabled({ timeout: 1000 })
  }).toPass()
  await button(page, 'Submit').tap()
  await expect(page.getByText('Done', { exact: true })).toBeVisible()
  await tab(page, 'Page').tap()
  await expect(places.getByText(/9:00–18:00.*Weekends are busy/)).toBeVisible()

  await tab(page, 'Tasks').tap()
  await button(page, 'View task conversation').tap()
  await expect(page.getByText(/read-only/i)).toBeVisible()
  await page.goBack()
  await expect(tab(page, 'Tasks')).toHaveAttribute('aria-selected', 'true')
})

test('a package is imported, replaced, backed up, restored and deleted', async ({
  page,
  context,
  server,
}) => {
  page.on('dialog', (dialog) => dialog.accept())
  await signIn(page)
  await openModule(page, 'Mini programs')
  const choose = async (version: string) => {
    const files = smallProgram('Greeter', { version })
    const content = `<h1>Hello ${version}</h1><a href="https://site.example/">Our site</a>
      <a href="#end">More</a><img src="https://site.example/a.png" alt=""><script>var name = 'Ann'</script>
      <input aria-label="Draft"><button onclick="location = 'https://shop.example/'">Shop</button>
      <p id="end" style="margin-top: 200vh">The end</p>`
    const buffer = Buffer.from(packageOf({ ...files, 'pages/main.html': content }))
    const chooser = page.waitForEvent('filechooser')
    await button(page, 'New or import').tap()
    await page.getByRole('menuitem', { name: /Import/ }).tap()
    await (await chooser).setFiles({ name: 'greeter.opk', mimeType: 'application/zip', buffer })
  }
  server.faults.add({ path: '/api/client/miniapp/import', status: 503 })
  await choose('1.0.0')
  await button(page, 'Retry').tap()
  await expect(page.getByText(/Imported “Greeter”/)).toBeVisible()
  await choose('1.1.0')
  const report = page.getByRole('dialog')
  await expect(report.getByText('New v1.1.0')).toBeVisible()
  await expect(report.getByRole('button', { name: 'Update' })).toBeDisabled()
  await report.getByRole('checkbox').check()
  await report.getByRole('button', { name: 'Update' }).tap()
  await expect(page.getByText('“Greeter” is now v1.1.0.')).toBeVisible()

  const greeter = await openProgram(page, 'Greeter')
  const draft = greeter.getByLabel('Draft')
  await draft.fill('Dear')
  const steps = await page.evaluate(() => history.length)
  for (const _ of ['once', 'again']) {
    await greeter.getByRole('link', { name: 'More' }).tap()
    await expect(greeter.getByText('The end')).toBeInViewport()
  }
  await expect(draft).toHaveValue('Dear')
  expect(await page.evaluate(() => history.length)).toBe(steps)
  await greeter.getByRole('button', { name: 'Shop' }).tap()
  await expect(page.getByText(/open no web pages: https:\/\/shop\.example/)).toBeVisible()
  await expect(draft, 'No page can be kept from leaving: it begins anew').toHaveValue('')
  await greeter.getByRole('link', { name: 'Our site' }).tap()
  await expect(page.getByText(/open no web pages: https:\/\/site\.example/)).toBeVisible()
  await tab(page, 'Debug').tap()
  await expect(page.getByText(/may not use this: .*a\.png/).first()).toBeVisible()
  await tab(page, 'Settings').tap()
  await page.getByText('before upgrade', { exact: false }).waitFor()
  await button(page, 'Restore').first().tap()
  await expect(page.getByText('Restored (v1.0.0).')).toBeVisible()
  await tab(page, 'Page').tap()
  await expect(greeter.getByText('Hello 1.0.0')).toBeVisible()

  // On another device the change is taken back.
  const service = serviceOf(await signInTo(server, { deviceId: 'other-device' }))
  const { data } = await service.send('GET', '/backup?pkg=greeter')
  await service.send('POST', '/backup/restore', { path: data.backups[0].path })
  await context.setOffline(true)
  await expect(page.getByText(/^Offline/)).toBeVisible()
  await context.setOffline(false)
  await expect(page.getByText('A newer version is ready.')).toBeVisible()
  await expect(greeter.getByText('Hello 1.0.0')).toBeVisible()
  await page.getByRole('status').getByRole('button', { name: 'Reload' }).tap()
  await expect(greeter.getByText('Hello 1.1.0')).toBeVisible()

  await button(page, 'More').tap()
  await page.getByRole('menuitem', { name: 'Set as shortcut' }).tap()
  await openModule(page, 'Settings')
  await followShortcut(page, 'Greeter')
  await expect(greeter.getByText('Hello 1.1.0')).toBeVisible()
  await tab(page, 'Settings').tap()
  await button(page, 'Delete mini program').tap()
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).tap()
  await button(page, 'Delete mini program').tap()
  await button(page, 'Delete with its data').tap()
  await expect(page.getByText('Units', { exact: true })).toBeVisible()
  await expect(page.getByText('Greeter', { exact: true })).toHaveCount(0)
})

test('a program that is rewritten asks before it opens, and its old page goes on until then', async ({
  page,
  context,
  server,
}) => {
  const service = serviceOf(await signInTo(server, { deviceId: 'other-device' }))
  const vault = [{ path: 'Journal', access: 'read', reason: 'To read' }]
  const write = (version: string, title: string, permissions: object) =>
    packageOf({
      ...smallProgram('Diary', { version, permissions }),
      'pages/main.html': `<h1>${title}</h1><input aria-label="Draft"><output></output>
        <button onclick="read()">Read</button>
        <script>async function read() {
          const say = (text) => { document.querySelector('output').textContent += text }
          orbel.call('vault.list', { path: 'Journal' }).then(() => say('Read.'), ({ code }) => say(code))
        }</script>`,
    })
  await service.import(write('1.0.0', 'Another diary', { vault, ai: { reason: 'To sum up' } }))
  const { data: taken } = await service.import(write('1.0.1', 'Quiet diary', { vault }))
  await service.import(
    write('1.0.1', 'Quiet diary', { vault }),
    `?upgrade=${taken.detail.upgrade.token}&acceptRisk=1`,
  )

  await signIn(page)
  const diary = await openProgram(page, 'Diary')
  await answerProgram(page, 'Run here')
  await diary.getByLabel('Draft').fill('Half a thought')
  await diary.getByRole('button', { name: 'Read' }).tap()
  await answerProgram(page, 'Allow')
  await expect(diary.getByText('Read.', { exact: true })).toBeVisible()

  const { data } = await service.send('GET', '/backup?pkg=diary')
  await service.send('POST', '/backup/restore', { path: data.backups[0].path })
  await context.setOffline(true)
  await expect(page.getByText(/^Offline/)).toBeVisible()
  await context.setOffline(false)
  await expect(page.getByText('A newer version is ready.')).toBeVisible()
  await diary.getByRole('button', { name: 'Read' }).tap()
  await expect(diary.getByText('Read.Read.', { exact: true })).toBeVisible()
  await expect(diary.getByLabel('Draft')).toHaveValue('Half a thought')

  await page.getByRole('status').getByRole('button', { name: 'Reload' }).tap()
  await expect(page.getByRole('alertdialog')).toContainText('AI calls')
  await expect(page.locator('iframe')).toHaveCount(0)
  await answerProgram(page, 'Run here')
  await expect(diary.getByText('Another diary')).toBeVisible()
  await diary.getByRole('button', { name: 'Read' }).tap()
  await expect(diary.getByText('Read.', { exact: true })).toBeVisible()
})

test('a page that could not read its data yet writes over none of it', async ({ page, server }) => {
  const service = serviceOf(await signInTo(server, { deviceId: 'other-device' }))
  const name = 'books.json'
  const content = `<button onclick="add()">Add</button><output></output><script>
    let books
    let added = 0
    const tell = ({ code }) => { document.querySelector('output').textContent += code + ' ' }
    const read = async () => { books = await orbel.call('data.read', { name: '${name}' }) }
    const add = () => orbel
      .call('data.write', { name: '${name}', value: [...(books ?? []), ++added], before: books })
      .catch(tell)
    read().catch(tell)</script>`
  await service.import(packageOf({ ...smallProgram('Books'), 'pages/main.html': content }))
  await service.call('books', 'data.write', { name, value: ['Dune'] })
  const stored = async () => (await service.call('books', 'data.read', { name })).data.value
  await signIn(page)
  server.faults.add({ path: '/api/client/miniapp/apps/books/call', status: 503 })
  const books = await openProgram(page, 'Books')
  await expect(books.locator('output')).not.toBeEmpty()
  await books.getByRole('button', { name: 'Add' }).tap()
  await expect(books.getByText('CHANGED')).toBeVisible()
  expect(await stored()).toEqual(['Dune'])

  // Where there is none, the first entry is written all the same, and the next one not over it.
  await service.call('books', 'data.delete', { name })
  await books.getByRole('button', { name: 'Add' }).tap()
  await expect.poll(stored).toEqual([2])
  await books.getByRole('button', { name: 'Add' }).tap()
  await expect(books.getByText('CHANGED CHANGED')).toBeVisible()
  expect(await stored()).toEqual([2])
})

test('a page gets all its answers, and can be left while it asks without end', async ({
  page,
  server,
}) => {
  const service = serviceOf(await signInTo(server, { deviceId: 'other-device' }))
  const content = `<output></output><script>
    const ask = () => orbel.call('data.list')
    const all = (count) => Promise.all(Array.from({ length: count }, ask))
    all(300).then(({ length }) => {
      document.querySelector('output').textContent = length + ' answers'
      setInterval(() => all(300))
    })</script>`
  await service.import(packageOf({ ...smallProgram('Curious'), 'pages/main.html': content }))
  await signIn(page)
  const curious = await openProgram(page, 'Curious')
  await expect(curious.getByText('300 answers')).toBeVisible()
  await button(page, 'All mini programs').tap()
  await expect(page.getByText('Units', { exact: true })).toBeVisible()
})

test('a page hears of its forms once for each Enter or tap, and only when they are filled in', async ({
  page,
  server,
}) => {
  const service = serviceOf(await signInTo(server, { deviceId: 'other-device' }))
  const content = `<output></output>
    <form id="word"><input aria-label="Word" required></form>
    <form id="trip"><input aria-label="From" required><input aria-label="To"><button>Add</button></form>
    <form id="count"><input aria-label="Count" value="1"><input type="reset" value="Start over"></form>
    <dialog open><form method="dialog"><button>Got it</button></form></dialog>
    <script>for (const form of [word, trip, count]) form.onsubmit = (event) => {
      event.preventDefault()
      document.querySelector('output').textContent += event.target.id + ' '
      event.target.requestSubmit()
    }</script>`
  await service.import(packageOf({ ...smallProgram('Forms'), 'pages/main.html': content }))
  await signIn(page)
  const forms = await openProgram(page, 'Forms')
  const heard = forms.locator('output')
  await forms.getByRole('button', { name: 'Got it' }).tap()
  await expect(forms.getByRole('dialog')).toHaveCount(0)
  await forms.getByLabel('Word').press('Enter')
  await forms.getByLabel('Word').fill('Hello')
  await forms.getByLabel('Word').press('Enter')
  await expect(heard).toHaveText('word')
  await forms.getByRole('button', { name: 'Add' }).tap()
  await forms.getByLabel('From').fill('Rome')
  await forms.getByLabel('From').press('Enter')
  await expect(heard).toHaveText('word trip')
  await forms.getByRole('button', { name: 'Add' }).tap()
  await expect(heard).toHaveText('word trip trip')
  await forms.getByRole('button', { name: 'Start over' }).press('Enter')
  await forms.getByLabel('Count').press('Enter')
  await expect(heard).toHaveText('word trip trip count')
})

test('an orbel builds a program in a chat, and its link opens it', async ({ page, server }) => {
  await signIn(page)
  await openModule(page, 'Mini programs')
  await button(page, 'New or import').tap()
  await page.getByRole('menuitem', { name: 'New mini program' }).tap()
  await expect(page.getByRole('textbox')).toHaveValue(/^Please build me a mini program/)
  await button(page, 'Send').tap()
  const link = page.getByRole('link', { name: 'open Countdown' })
  await link.tap()
  const countdown = pageOf(page, 'Countdown')
  await countdown.getByLabel('Something to look forward to').fill('The lake')
  await countdown.getByLabel('Day').fill('2099-07-01')
  await countdown.getByRole('button', { name: 'Add' }).tap()
  await expect(countdown.getByText('The lake')).toBeVisible()

  // Closed, it leads back to the chat that it came from.
  await button(page, 'All mini programs').tap()
  await expect(link).toBeVisible()

  // The days could not be read: one more must not take their place.
  server.faults.add({ path: '/api/client/miniapp/apps/countdown/call', status: 503 })
  await link.tap()
  await countdown.getByLabel('Something to look forward to').fill('The sea')
  await countdown.getByLabel('Day').fill('2099-08-01')
  await countdown.getByRole('button', { name: 'Add' }).tap()
  await expect(countdown.getByText('The sea')).toBeVisible()
  await expect(countdown.getByText('The lake')).toBeVisible()
})
