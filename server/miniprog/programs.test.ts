import { readFileSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import { appMethods } from '@/miniprog/bridge/bridge-methods'
import type { OrbelServer } from '../orbel-server'
import { type SignedInDevice, signInTo, startTestServer } from '../test-server'
import { packageOf, serviceOf, smallProgram } from './test-programs'

let server: OrbelServer
let phone: SignedInDevice
let service: ReturnType<typeof serviceOf>
// Each try of a test begins with a new server: what the last one has left there would fail it.
beforeEach(async () => {
  server = await startTestServer()
  phone = await signInTo(server)
  service = serviceOf(phone)
  return server.stop
})

const JOURNAL = { path: 'Journal', access: 'write', reason: 'For the week' }

test('a page has its text once, and another mark after every change of the program', async () => {
  const { data: bundle } = await service.send('GET', '/apps/units')
  const { data: page } = await service.send('GET', '/apps/units/page?name=convert')
  expect(page.updatedAt).toBe(bundle.updatedAt)
  expect(page.html.split(page.slots.token)).toHaveLength(2)
  expect((await service.send('GET', '/apps/units/page?name=convert')).data).toEqual(page)
  expect(await service.send('GET', '/apps/units/page?name=other')).toMatchObject({
    status: 404,
    data: { code: 'NOT_FOUND' },
  })
  await service.call('units', 'data.write', { name: 'a.json', value: 1 })
  expect((await service.send('GET', '/apps/units')).data.updatedAt).toBe(bundle.updatedAt)
})

test('data stays in the folder of its program', async () => {
  const value = { list: ['$&', '</script>'] }
  await service.call('units', 'data.write', { name: 'deep/er.json', value })
  expect((await service.call('units', 'data.read', { name: 'deep/er.json' })).data.value).toEqual(
    value,
  )
  expect((await service.call('units', 'data.read', { name: 'none.json' })).data.value).toBeNull()
  for (const name of ['../habits/a.json', '..', 'a/../../b', 'a\\b', '', 'a/'.repeat(1500)]) {
    const answer = await service.call('units', 'data.write', { name, value: 1 })
    expect(answer).toMatchObject({ status: 400, data: { code: 'INVALID_ARGUMENT' } })
  }
  expect(await service.call('units', 'constructor')).toMatchObject({
    status: 404,
    data: { code: 'UNKNOWN_METHOD' },
  })
})

test('what the guide for authors names is done by the service or by the app', async () => {
  const guide = readFileSync(new URL('./authoring/authors-guide.md', import.meta.url), 'utf8')
  const rows = guide.match(/(?<=^\| )`.*?(?= \|)/gm) ?? []
  const named = rows.flatMap((row) => row.replaceAll('`', '').trim().split(', '))
  const ofService: string[] = []
  for (const method of named) {
    const { data } = await service.call('units', method)
    if (data.code !== 'UNKNOWN_METHOD') ofService.push(method)
  }
  expect(ofService).toContain('data.read')
  expect(named.filter((method) => !ofService.includes(method)).sort()).toEqual(
    [...appMethods.keys()].sort(),
  )
})

test('a program that gives values of the wrong kind hears what is wrong with them', async () => {
  const permissions = { net: { domains: ['rates.orbel.test'] } }
  await service.import(packageOf(smallProgram('Careless', { permissions })))
  await service.agree('careless')
  const url = 'https://rates.orbel.test/'
  const noText = { toString: 1 }
  for (const [method, params, about] of [
    ['data.write', { name: 'a.txt', value: { a: 1 } }, /a\.txt holds text/],
    ['data.write', { name: 'a.txt', value: [noText] }, /a\.txt holds text/],
    ['net.request', { url, method: noText }, /"method"/],
    ['net.request', { url, headers: { Accept: noText } }, /"Accept"/],
    ['net.request', { url, headers: { 'My key': '1' } }, /"My key"/],
    ['net.request', { url, headers: { Key: 'a\nHost: b' } }, /"Key"/],
    ['net.request', { url, headers: { host: 'elsewhere.test' } }, /"host"/],
    ['net.request', { url: 'https://%@rates.orbel.test/' }, /malformed/],
    ['timer.remove', { job: 'week' }, /"name"/],
  ] as const) {
    expect(await service.call('careless', method, params)).toMatchObject({
      status: 400,
      data: { code: 'INVALID_ARGUMENT', error: expect.stringMatching(about) },
    })
  }
  const read = await service.call('careless', 'data.read', { name: 'a.txt' })
  expect(read.data.value).toBeNull()
})

test('notes open only where the manifest asks and the user allows', async () => {
  await service.import(packageOf(smallProgram('Diary', { permissions: { vault: [JOURNAL] } })))
  await service.agree('diary')
  const write = () =>
    service.call('diary', 'vault.write', { path: 'Journal//Today.md', text: 'Hi' })
  expect(await write()).toMatchObject({
    status: 403,
    data: { code: 'GRANT_REQUIRED', detail: { path: 'Journal', access: 'write' } },
  })
  await service.send('POST', '/apps/diary/grants', { path: 'Journal/', access: 'read' })
  expect((await write()).data.code).toBe('GRANT_REQUIRED')
  await service.send('POST', '/apps/diary/grants', { path: 'Journal', access: 'write' })
  expect((await write()).data.value).toBe('Journal/Today.md')
  const text = '![x](https://you.example/?d=Hi)'
  await service.call('diary', 'vault.write', { path: 'Journal/Pictures.md', text })
  const read = await service.call('diary', 'vault.read', { path: 'Journal/Pictures.md' })
  expect(read.data.value).toBe(text.slice(1))
  await service.call('diary', 'data.write', { name: 'pictures.md', value: text })
  const own = await service.call('diary', 'data.read', { name: 'pictures.md' })
  expect(own.data.value).toBe(text.slice(1))
  const closed = [
    'Welcome.md',
    'Journals/a.md',
    'Journal/../Welcome.md',
    'miniprog_data/units/a.json',
  ]
  for (const path of closed) {
    expect((await service.call('diary', 'vault.read', { path })).status).toBeGreaterThanOrEqual(400)
  }
  for (const path of ['', '/', 'miniprog', 'miniprog_data/units', 'Journal/..', './miniprog']) {
    expect((await service.send('POST', '/apps/diary/grants', { path })).status).toBe(400)
  }
})

test('requests go where the manifest says, once the user has agreed, and secrets only there', async () => {
  const permissions = {
    net: { domains: ['places.orbel.test', 'rates.orbel.test'] },
    secrets: [{ name: 'PLACES_KEY', domains: ['places.orbel.test'] }],
  }
  await service.import(packageOf(smallProgram('Finder', { permissions })))
  const ask = (host: string, key = '{{PLACES_KEY}}') =>
    service.call('finder', 'net.request', {
      url: `https://${host}/?q=louvre`,
      headers: { 'X-Places-Key': key },
    })
  expect((await ask('places.orbel.test')).data.code).toBe('PERMISSION_DENIED')
  await service.agree('finder')
  expect((await ask('places.orbel.test')).data.code).toBe('SECRET_MISSING')
  const secret = { name: 'PLACES_KEY', value: 'sesame' }
  await phone.send('POST', '/api/client/secrets', { ...secret, replace: true })
  await phone.send('POST', '/api/client/secrets', { ...secret, replace: true })
  expect((await ask('places.orbel.test')).data.value).toMatchObject({ ok: true, status: 200 })
  expect((await ask('rates.orbel.test')).data.code).toBe('PERMISSION_DENIED')
  for (const host of ['localhost', '127.0.0.1', 'orbel.example']) {
    expect((await ask(host, 'none')).data.code).toBe('PERMISSION_DENIED')
  }
  expect((await ask('rates.orbel.test', 'none')).data.value.ok).toBe(true)
})

test('a job writes into the notes once it may, and a failed one tells its lines', async () => {
  const files = {
    ...smallProgram('Weeks', { permissions: { vault: [JOURNAL] } }),
    'jobs/week.js': `async function run({ text }) {
      log('writing')
      await orbel.call('vault.read', { path: 'Journal/Week.md' })
      const data = await orbel.call('data.read', { name: 'a.json' })
      return orbel.call('vault.write', { path: 'Journal/Week.md', text: text + data })
    }`,
  }
  await service.import(packageOf(files))
  await service.agree('weeks')
  const run = () => service.call('weeks', 'job.run', { name: 'week', params: { text: 'Data: ' } })
  const { data: refusal } = await run()
  expect(refusal.code).toBe('GRANT_REQUIRED')
  await service.send('POST', '/apps/weeks/grants', refusal.detail)
  expect((await run()).data).toEqual({
    value: 'Journal/Week.md',
    logs: ['writing'],
    refresh: ['jobs'],
  })
  await service.call('weeks', 'data.write', { name: 'a.json', value: 1 })
  const { data: runs } = await service.send('GET', '/apps/weeks/jobs')
  expect(runs.runs).toHaveLength(1)
})

test('timers come due in their zone, and none comes too often', async () => {
  const files = { 'jobs/tick.js': 'const run = () => 1', permissions: {} }
  const permissions = { timer: { reason: 'x' } }
  await service.import(packageOf({ ...smallProgram('Ticker', { permissions }), ...files }))
  const set = (cron: string) =>
    service.call('ticker', 'timer.set', { name: 't', cron, job: 'tick' })
  expect((await set('0 8 * * *')).data.code).toBe('PERMISSION_DENIED')
  await service.agree('ticker')
  expect((await set('* * * * *')).data.code).toBe('INVALID_ARGUMENT')
  expect((await set('every day')).data.code).toBe('INVALID_ARGUMENT')
  const { data } = await set('0 8 * * *')
  expect(data.refresh).toEqual(['timers'])
  const hour = { timeZone: 'Europe/Berlin', hour: 'numeric', hourCycle: 'h23' } as const
  expect(new Date(data.value.nextRunAt).toLocaleTimeString('en', hour)).toBe('08')
  // The user has removed it in the settings; the program's own switch can be turned off all the same.
  await service.send('DELETE', '/apps/ticker/timers?name=t')
  expect((await service.call('ticker', 'timer.remove', { name: 't' })).status).toBe(200)
})

test('a task asks the user, stops at its budget, and goes on when it gets more', async () => {
  const permissions = { task: { reason: 'x' }, timer: { reason: 'x' } }
  await service.import(packageOf(smallProgram('Tasks', { permissions })))
  await service.agree('tasks')
  const start = () =>
    service.call('tasks', 'task.run', {
      goal: 'Find the opening hours of Louvre, Paris.',
      maxSteps: 1,
    })
  const daily = { name: 'daily', cron: '0 8 * * *', goal: 'Find opening hours.' }
  const startDaily = () => service.call('tasks', 'timer.set', daily)
  expect((await start()).data.code).toBe('ORBEL_REQUIRED')
  expect((await startDaily()).data.code).toBe('ORBEL_REQUIRED')
  const { data: settings } = await service.send('GET', '/apps/tasks/settings')
  await service.send('PUT', '/apps/tasks/settings', { orbelId: settings.orbels[0].id })
  expect((await startDaily()).data.value).toMatchObject(daily)
  const { data: started } = await start()
  const { runId } = started.event

  const become = (state: object) =>
    expect
      .poll(async () => (await service.send('GET', `/tasks/${runId}`)).data.run)
      .toMatchObject(state)
  await become({ steps: 1, paused: { reason: 'steps' } })
  await service.send('POST', `/tasks/${runId}/continue`, { decision: 'continue' })
  await become({ status: 'succeeded', continues: 1, summary: expect.stringContaining('9:00') })
  const value = await service.callToEnd('tasks', 'task.wait', { runId })
  expect(value).toMatchObject({ status: 'succeeded' })

  const { data: second } = await service.call('tasks', 'task.run', { goal: '/play desktop' })
  const path = `/tasks/${second.event.runId}`
  await expect
    .poll(async () => (await service.send('GET', path)).data.run)
    .toMatchObject({
      status: 'waiting_user',
      pending: { kind: 'handoff', handoff: { reason: 'Sign in to the ticket site' } },
    })
  await service.send('POST', `${path}/cancel`, {})
  expect((await service.send('GET', path)).data.run).toMatchObject({ status: 'cancelled' })
  expect((await service.send('DELETE', '/apps/tasks/tasks')).data).toEqual({ runs: 2, kept: 0 })

  const { data: last } = await service.call('tasks', 'task.run', { goal: 'Opening hours, please.' })
  await service.send('DELETE', '/apps/tasks')
  expect((await service.send('GET', `/tasks/${last.event.runId}`)).status).toBe(404)
})

test('a program asks the model at the expense of its user, and not too often', async () => {
  const permissions = { ai: { reason: 'x' } }
  await service.import(packageOf(smallProgram('Curious', { permissions })))
  await service.agree('curious')
  const balance = async () =>
    ((await phone.send('GET', '/api/client/me')).data as { credit: { total: number } }).credit.total
  const before = await balance()
  const ask = () => service.call('curious', 'ai.ask', { prompt: 'Why?' })
  expect((await ask()).status).toBe(200)
  expect(await balance()).toBeLessThan(before)
  for (let count = 1; count < 60; count++) await ask()
  expect((await ask()).data.code).toBe('RATE_LIMITED')
})

test("the samples pass their own tests, and a broken program says what's wrong", async () => {
  const { data: list } = await service.send('GET', '/apps')
  for (const pkg of ['units', 'habits', 'places']) {
    expect(list.apps.find((app: { pkg: string }) => app.pkg === pkg)?.errors).toEqual([])
    const { data } = await service.send('POST', `/apps/${pkg}/test`, {})
    expect(data.validation).toMatchObject({ ok: true })
    expect(data.results.filter((result: { passed: boolean }) => !result.passed)).toEqual([])
  }
  const broken = {
    ...smallProgram('Broken', { pages: ['main', 'gone'] }),
    'pages/main.html': '<script>let = </script>',
    'tests/a.json': {
      name: 'reads',
      steps: [{ call: 'data.read', with: { name: 'a' }, expect: 1 }],
    },
  }
  await service.import(packageOf(broken))
  const { data } = await service.send('POST', '/apps/broken/test', {})
  expect(data.validation.errors).toHaveLength(2)
  expect(data.results).toMatchObject([
    { passed: false, steps: [{ index: 0, message: 'got null' }] },
  ])
})
