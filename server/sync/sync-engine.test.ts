import { createHash } from 'node:crypto'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { isSyncConflictPath } from '@/vault/cycle/rules/path-rules'
import { DEFAULT_VAULT_ID } from '@/vault/wire/messages'
import { type SimulatedDevice, VAULT_ROOT } from './simulation/simulated-device'
import { FINE_WEATHER } from './simulation/simulated-network'
import { SimulatedWorld } from './simulation/simulated-world'

const SECOND = 1_000
const MINUTE = 60 * SECOND

let world: SimulatedWorld

beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  world = new SimulatedWorld()
})

const notesOf = async (device: SimulatedDevice) => Object.fromEntries(await device.notes())
const onServer = () => Object.fromEntries(world.network.notes())

/** Lets the user do something through the app, whose answers need the clock to go on. */
async function act(work: Promise<unknown>, durationMs = 5 * SECOND) {
  await Promise.all([work, world.time.run(durationMs)])
}

describe('what cannot be synced stays as it is, and the status says why', () => {
  const tooLarge = 'x'.repeat(1024 ** 2 + 1)

  it.each([
    ['a full server', { status: 413 }, '[Upload failed: a.md] Cloud storage quota exceeded'],
    [
      'a name that the server refuses',
      { status: 400, error: 'No such names.' },
      '[Upload failed: a.md] begin_upload status 400 - No such names.',
    ],
  ])('%s', async (_, answer, lastError) => {
    world.network.faults.add({ op: 'begin_upload', answer })
    const device = await world.startDevice('phone', { notes: { 'a.md': 'A', 'b.md': 'B' } })
    await world.time.run(10 * SECOND)
    expect(device.sync.getStatus()).toMatchObject({ state: 'error', lastError })
    expect(await notesOf(device)).toEqual({ 'a.md': 'A', 'b.md': 'B' })
    expect(onServer()).toEqual({ 'b.md': 'B' })

    await world.time.run(MINUTE)
    expect(device.sync.getStatus()).toMatchObject({ state: 'idle', lastError: '' })
    expect(onServer()).toEqual({ 'a.md': 'A', 'b.md': 'B' })
    expect(device.sync.getStatus().stats.filesUploaded).toBe(2)
  })

  it('a file above the limit', async () => {
    const device = await world.startDevice('phone', { notes: { 'a.md': 'A', 'b.md': tooLarge } })
    await world.time.run(1.5 * MINUTE)
    expect(device.sync.getStatus()).toMatchObject({
      state: 'idle',
      lastError: '',
      problem: { kind: 'too_large', file: 'b.md', others: 0, limitBytes: 1024 ** 2 },
    })
    expect(await notesOf(device)).toEqual({ 'a.md': 'A', 'b.md': tooLarge })
    expect(onServer()).toEqual({ 'a.md': 'A' })
  })

  it('a name that a folder has here', async () => {
    await world.startDevice('phone', { notes: { 'ideas/2026/plan.md': 'P', 'b.md': 'B' } })
    await world.time.run(10 * SECOND)
    const tablet = await world.startDevice('tablet', { notes: { ideas: 'a file' } })
    await world.time.run(10 * SECOND)
    expect(tablet.sync.getStatus()).toMatchObject({
      state: 'error',
      problem: { kind: 'name_taken', file: 'ideas/2026/plan.md' },
    })
    expect(await notesOf(tablet)).toEqual({ ideas: 'a file', 'b.md': 'B' })
    const newcomer = await world.startDevice('newcomer')
    await world.time.run(10 * SECOND)
    expect(newcomer.sync.getStatus().problem).toEqual({ kind: 'name_taken', file: 'ideas' })
    expect(await notesOf(newcomer)).toEqual({ 'ideas/2026/plan.md': 'P', 'b.md': 'B' })

    await act(tablet.sync.vaultFS.rename('ideas', 'ideas.txt'), 2 * MINUTE)
    expect(tablet.sync.getStatus()).toMatchObject({ state: 'idle', problem: undefined })
    expect(await notesOf(tablet)).toMatchObject({
      'ideas/2026/plan.md': 'P',
      'ideas.txt': 'a file',
    })
  })

  it('all that is new, while the disk of the server is full', async () => {
    const { fetch } = world.network
    vi.spyOn(world.network, 'fetch').mockImplementation(async (url, options) =>
      options?.method === 'PUT' ? new Response('{}', { status: 507 }) : fetch(url, options),
    )
    const device = await world.startDevice('phone', { notes: { 'a.md': 'A' } })
    await world.time.run(10 * SECOND)
    const problem = { kind: 'server_full', file: 'a.md' }
    expect(device.sync.getStatus()).toMatchObject({ state: 'error', problem })
  })

  it('a large file that a full device fetches in vain, ever more seldom', async () => {
    const notes = { 'film.mp4': 'x'.repeat(1024 ** 2), 'a.md': 'A' }
    await world.startDevice('phone', { notes })
    await world.time.run(10 * SECOND)
    const { vault } = world.network
    const { answer } = vault
    const fetched: unknown[] = []
    vault.answer = (request) => {
      if (request.op === 'begin_download') fetched.push(request.path)
      return answer(request)
    }
    const tablet = await world.startDevice('tablet')
    tablet.isDiskFull = true
    tablet.sync.setPriorityPath('a.md')
    await world.time.run(60 * MINUTE)
    expect(fetched.filter((path) => path === 'film.mp4').length).toBeLessThan(10)

    tablet.isDiskFull = false
    await world.time.run(10 * SECOND)
    expect(await notesOf(tablet)).toEqual({ 'a.md': 'A' })
    const lastError = '[Download failed: film.mp4] No space left on device'
    expect(tablet.sync.getStatus()).toMatchObject({ state: 'error', lastError })
    tablet.sync.syncNow()
    await world.time.run(10 * SECOND)
    expect(await notesOf(tablet)).toEqual(notes)
  })

  it('a large file, but only until the account has room', async () => {
    world.network.faults.add({ op: 'begin_upload', answer: { status: 413 }, times: 5 })
    const notes = { 'film.mp4': 'x'.repeat(1024 ** 2) }
    await world.startDevice('phone', { notes })
    await world.time.run(4.5 * MINUTE)
    expect(onServer()).toEqual({})
    await world.time.run(MINUTE)
    expect(onServer()).toEqual(notes)
  })

  it('a token that is no longer valid', async () => {
    const device = await world.startDevice('phone', { notes: { 'a.md': 'A' } })
    const onAuthFailure = vi.fn()
    device.sync.setAuthFailureHandler(onAuthFailure)
    device.sync.configure({ accessToken: 'old token', webUrl: 'http://server', env: 'prod' })
    await world.time.run(1.5 * MINUTE)
    expect(onAuthFailure).toHaveBeenCalledWith({ code: 'AUTH_EXPIRED', message: 'Sign in again' })
    expect(device.sync.getStatus()).toMatchObject({ state: 'error' })
    expect(device.sync.getStatus().lastError).toMatch(/^HTTP 401/)
    expect(await notesOf(device)).toEqual({ 'a.md': 'A' })
  })
})

describe('a conflict', () => {
  it('keeps both texts, on all devices, and is told to the one whose text moved', async () => {
    const [phone, tablet] = [
      await world.startDevice('phone', { notes: { 'plan.md': 'first' } }),
      await world.startDevice('tablet', { isPrivate: true }),
    ]
    await world.time.run(1.5 * MINUTE)
    expect(await notesOf(tablet)).toEqual({ 'plan.md': 'first' })

    await act(phone.sync.vaultFS.writeFileText('plan.md', 'from the phone'))
    await act(tablet.sync.vaultFS.writeFileText('plan.md', 'from the tablet'))
    phone.sync.syncNow()
    await world.time.run(10 * SECOND)
    tablet.sync.syncNow()
    await world.time.run(3 * MINUTE)

    const [conflict] = tablet.sync.getStatus().conflicts
    expect(conflict).toMatchObject({ path: 'plan.md', reason: 'concurrent_edit' })
    expect(onServer()).toEqual({
      'plan.md': 'from the phone',
      [conflict!.conflictPath]: 'from the tablet',
    })
    expect(await notesOf(phone)).toEqual(onServer())
    expect(await notesOf(tablet)).toEqual(onServer())
  })

  it('drops no text where its copy would replace another one', async () => {
    await world.startDevice('phone', { notes: { 'plan.md': 'from the phone' } })
    await world.time.run(10 * SECOND)
    const { vault } = world.network
    const { answer } = vault
    const startAgain = world.network.backUp()
    const tablet = await world.startDevice('tablet', { notes: { 'plan.md': 'from the tablet' } })
    vault.answer = (request) => {
      const reply = answer(request)
      if (request.op === 'commit') {
        vault.answer = answer
        void tablet.writeToDisk(String(request.path), 'in the way')
      }
      return reply
    }
    await world.time.run(10 * SECOND)
    // The server forgets its copy.
    startAgain()
    await world.time.run(3 * MINUTE)
    const texts = ['from the phone', 'from the tablet', 'in the way']
    expect(Object.values(await notesOf(tablet)).sort()).toEqual(texts)
    expect(Object.values(onServer()).sort()).toEqual(texts)
  })

  it('is settled when the user chooses the copy', async () => {
    const device = await world.startDevice('phone', {
      notes: { 'plan.md': 'old', 'plan.sync-conflict-x.md': 'better' },
    })
    await world.time.run(10 * SECOND)
    const { sync } = device
    await act(
      (async () => {
        await sync.vaultFS.rename('plan.sync-conflict-x.md', 'plan.md')
        sync.noteLocalPathRenamed('plan.sync-conflict-x.md', 'plan.md')
        sync.syncNowAfterLocalDelete()
      })(),
    )
    expect(onServer()).toEqual({ 'plan.md': 'better' })
  })
})

describe('the notes on the server survive', () => {
  const notes = { 'a.md': 'A', 'work/b.md': 'B', 'work/c.md': 'C' }

  it('a folder that cannot be read for a while', async () => {
    const device = await world.startDevice('phone', { notes })
    await world.time.run(10 * SECOND)
    const { list } = device.disk
    device.disk.list = (path) =>
      path.endsWith('/work') ? Promise.reject(new Error('busy')) : list(path)
    device.sync.syncNow()
    await world.time.run(10 * SECOND)
    expect(device.sync.getStatus()).toMatchObject({ state: 'error', lastError: 'busy' })
    expect(onServer()).toEqual(notes)

    device.disk.list = list
    const { seq } = world.network.record.totals
    await world.time.run(2.5 * MINUTE)
    expect(device.sync.getStatus()).toMatchObject({ state: 'idle', lastError: '' })
    expect(world.network.record.totals.seq).toBe(seq)
  })

  it('a vault that was emptied from outside, and fill it again', async () => {
    const device = await world.startDevice('phone', { notes })
    await world.time.run(10 * SECOND)
    await device.disk.removeFolder('users/u1/vault', true)
    await world.time.run(1.5 * MINUTE)
    expect(onServer()).toEqual(notes)
    expect(await notesOf(device)).toEqual(notes)
  })

  it('a look at the vault that misses the only note, on its way to another folder', async () => {
    const device = await world.startDevice('phone', { notes: { 'old/a.md': 'A' } })
    await device.disk.makeFolder(`${VAULT_ROOT}/new`)
    await world.time.run(10 * SECOND)
    const { list } = device.disk
    device.disk.list = async (path) => {
      if (path.endsWith('/old')) {
        device.disk.list = list
        await device.disk.rename(`${VAULT_ROOT}/old/a.md`, `${VAULT_ROOT}/new/a.md`)
      }
      return list(path)
    }
    await world.time.run(2.5 * MINUTE)
    expect(await notesOf(device)).toEqual({ 'new/a.md': 'A' })
    expect(onServer()).toEqual({ 'new/a.md': 'A' })
  })
})

describe('a server that starts again with an older state', () => {
  it('gets back what it lacks, without conflict copies, and keeps what was deleted', async () => {
    const startWithNothing = world.network.backUp()
    const phone = await world.startDevice('phone', {
      notes: { 'a.md': 'A', 'b.md': 'B', 'gone.md': 'G' },
    })
    await world.time.run(10 * SECOND)
    const startWithBackup = world.network.backUp()
    await act(phone.sync.vaultFS.writeFileText('a.md', 'A, newer'), 1.5 * MINUTE)
    await act(phone.sync.vaultFS.deleteFile('gone.md'), 1.5 * MINUTE)
    const notes = { 'a.md': 'A, newer', 'b.md': 'B' }

    for (const startAgain of [startWithBackup, startWithNothing]) {
      startAgain()
      const tablet = await world.startDevice('tablet', { notes: { 'new.md': 'N' } })
      await world.time.run(3 * MINUTE)
      expect(onServer()).toEqual({ ...notes, 'new.md': 'N' })
      expect(await notesOf(phone)).toEqual(onServer())
      expect(await notesOf(tablet)).toEqual(onServer())
      tablet.kill()
      await act(phone.sync.vaultFS.deleteFile('new.md'), 1.5 * MINUTE)
    }
  })

  it.each([
    ['phone', 'has just deleted it'],
    ['tablet', 'had it too'],
    ['newcomer', 'came after that'],
  ])('gets no deleted note back, though only the %s is left, which %s', async (left) => {
    const phone = await world.startDevice('phone', { notes: { 'a.md': 'A', 'gone.md': 'G' } })
    await world.time.run(10 * SECOND)
    const tablet = left === 'tablet' ? await world.startDevice(left) : undefined
    await world.time.run(10 * SECOND)
    const startWithNote = world.network.backUp()
    await act(phone.sync.vaultFS.deleteFile('gone.md').then(() => phone.sync.syncNow()))
    expect(onServer()).toEqual({ 'a.md': 'A' })

    if (left !== 'phone') phone.kill()
    if (left === 'newcomer') await world.startDevice(left)
    tablet?.sync.syncNow()
    await world.time.run(5 * SECOND)
    startWithNote()
    await world.time.run(3 * MINUTE)
    expect(onServer()).toEqual({ 'a.md': 'A' })
  })

  /** As the next upload begins, in the middle of a sync. */
  function startAgainAmidSync(startAgain: () => void): void {
    const { vault } = world.network
    const { answer } = vault
    vault.answer = (request) => {
      if (request.op === 'begin_upload') {
        vault.answer = answer
        startAgain()
      }
      return answer(request)
    }
  }

  it('makes no conflict copy for a device alone', async () => {
    const phone = await world.startDevice('phone', { notes: { 'a.md': 'A' } })
    await world.time.run(10 * SECOND)
    await act(phone.sync.vaultFS.deleteFile('a.md'), 1.5 * MINUTE)
    const startWithDeletion = world.network.backUp()
    await act(phone.sync.vaultFS.writeFileText('a.md', 'A again'), 1.5 * MINUTE)
    startAgainAmidSync(startWithDeletion)
    await act(phone.sync.vaultFS.writeFileText('a.md', 'A, newer'), 3 * MINUTE)
    expect(onServer()).toEqual({ 'a.md': 'A, newer' })
    expect(await notesOf(phone)).toEqual(onServer())
  })

  it('makes none either after a deletion of a text that it had taken unheard', async () => {
    const phone = await world.startDevice('phone', { notes: { 'a.md': 'A', 'b.md': 'B' } })
    await world.time.run(1.5 * MINUTE)
    const startWithNote = world.network.backUp()
    const { vault } = world.network
    const { answer } = vault
    vault.answer = (request) => {
      const reply = answer(request)
      if (request.op !== 'commit') return reply
      vault.answer = answer
      throw new Error('Lost on its way')
    }
    await act(phone.sync.vaultFS.writeFileText('a.md', 'A, newer').then(() => phone.sync.syncNow()))
    expect(onServer()).toEqual({ 'a.md': 'A, newer', 'b.md': 'B' })
    await act(phone.sync.vaultFS.deleteFile('a.md').then(() => phone.sync.syncNow()))
    expect(onServer()).toEqual({ 'b.md': 'B' })
    startWithNote()
    await act(phone.sync.vaultFS.writeFileText('a.md', 'A again'), 3 * MINUTE)
    expect(onServer()).toEqual({ 'a.md': 'A again', 'b.md': 'B' })
    expect(await notesOf(phone)).toEqual(onServer())
  })

  it.each([
    ['keeps a text that it has forgotten', { forgets: 'a.md' }, ['from the phone', 'newer']],
    ['replaces one that it still had', { forgets: 'b.md' }, ['newer']],
    ['replaces one when it has forgotten nothing', { forgets: '' }, ['newer']],
  ])('%s, when another device has gone on since', async (_, { forgets }, texts) => {
    const phone = await world.startDevice('phone')
    let startAgain = world.network.backUp()
    for (const path of ['a.md', 'b.md', '']) {
      if (path === forgets) startAgain = world.network.backUp()
      if (path) await act(phone.sync.vaultFS.writeFileText(path, 'from the phone'), 1.5 * MINUTE)
    }
    phone.kill()
    startAgain()
    const tablet = await world.startDevice('tablet')
    await world.time.run(1.5 * MINUTE)
    for (const text of ['new', 'newer']) {
      await act(tablet.sync.vaultFS.writeFileText('a.md', text), 1.5 * MINUTE)
    }
    phone.start()
    await world.time.run(3 * MINUTE)
    const { 'b.md': other, ...notes } = onServer()
    expect(other).toBe('from the phone')
    expect(Object.values(notes).sort()).toEqual(texts)
    expect(await notesOf(phone)).toEqual(onServer())
  })

  it('does not replace a text that it has forgotten, when it did so during an upload', async () => {
    const startWithNothing = world.network.backUp()
    const phone = await world.startDevice('phone', { notes: { 'a.md': 'from the phone' } })
    await world.time.run(1.5 * MINUTE)
    startAgainAmidSync(startWithNothing)
    // The server gives it the number that it had given to the other one.
    await act(phone.sync.vaultFS.writeFileText('b.md', 'B'), MINUTE)
    await world.startDevice('tablet', { notes: { 'a.md': 'from the tablet' } })
    await world.time.run(3 * MINUTE)
    expect(Object.values(onServer()).sort()).toEqual(['B', 'from the phone', 'from the tablet'])
    expect(await notesOf(phone)).toEqual(onServer())
  })
})

it.each([
  ['in the open', { isPrivate: false }],
  ['encrypted', { isPrivate: true }],
  ['by the phone', { isPhone: true }],
])('goes on after answers that never come: %s', async (_, traits) => {
  const phone = await world.startDevice('phone', { ...traits, notes: { 'a.md': 'A' } })
  for (let times = 0; times < 6; times += 1) {
    world.network.weather = { ...FINE_WEATHER, silence: 1 }
    await world.time.run(SECOND / 20)
    world.network.weather = FINE_WEATHER
    await world.time.run(MINUTE / 4)
  }
  await world.time.run(10 * MINUTE)
  expect(phone.sync.getStatus().state).toBe('idle')
  expect(onServer()).toEqual({ 'a.md': 'A' })
})

describe('a device alone is in no conflict with notes that arrived just before it was killed', () => {
  const news = { 'a.md': 'A', 'b.md': 'B', 'c.md': 'C' }

  async function startWithNews(): Promise<SimulatedDevice> {
    const phone = await world.startDevice('phone', { diskMs: 5 })
    await world.time.run(10 * SECOND)
    const tablet = await world.startDevice('tablet', { notes: news })
    await world.time.run(10 * SECOND)
    tablet.kill()
    // The sync's record has just been written, and rests.
    phone.sync.metadata.save()
    await world.time.run(SECOND / 10)
    phone.sync.syncNow()
    await world.time.run(SECOND / 2)
    expect(await notesOf(phone)).toEqual(news)
    return phone
  }

  it.each([15, 100, 1_000])('%d ms after it has changed them', async (aliveMs) => {
    const phone = await startWithNews()
    const { vaultFS } = phone.sync
    void vaultFS.writeFileText('a.md', 'A, and more')
    void vaultFS.rename('b.md', 'moved.md')
    void vaultFS.deleteFile('c.md')
    await world.time.run(aliveMs)
    phone.kill()
    phone.start()
    await world.time.run(3 * MINUTE)
    expect(await notesOf(phone)).toEqual({ 'a.md': 'A, and more', 'moved.md': 'B' })
    expect(onServer()).toEqual(await notesOf(phone))
  })

  it('while others are still on their way', async () => {
    const notes = Object.fromEntries(Array.from({ length: 60 }, (_, n) => [`${n}.md`, `note ${n}`]))
    const phone = await world.startDevice('phone')
    await world.time.run(10 * SECOND)
    const tablet = await world.startDevice('tablet', { notes })
    await world.time.run(MINUTE / 2)
    tablet.kill()
    phone.sync.metadata.save()
    await world.time.run(SECOND / 10)
    phone.sync.syncNow()
    await world.time.run(SECOND / 2)
    const [first = '', ...others] = Object.keys(await notesOf(phone))
    expect(others.length).toBeLessThan(59)
    void phone.sync.vaultFS.writeFileText(first, 'changed')
    await world.time.run(SECOND / 10)
    phone.kill()
    phone.start()
    await world.time.run(3 * MINUTE)
    expect(await notesOf(phone)).toEqual({ ...notes, [first]: 'changed' })
    expect(onServer()).toEqual(await notesOf(phone))
  })

  it('when the words typed last come back with the next start', async () => {
    const phone = await startWithNews()
    phone.kill()
    phone.start()
    const { unsavedTexts } = phone.sync.vaultFS
    const release = unsavedTexts.hold('a.md', {
      save: async () => undefined,
      drop: () => undefined,
    })
    await world.time.run(SECOND)
    await act(phone.sync.vaultFS.writeFileText('a.md', 'A, and more').then(release))
    await world.time.run(3 * MINUTE)
    expect(await notesOf(phone)).toEqual({ ...news, 'a.md': 'A, and more' })
    expect(onServer()).toEqual(await notesOf(phone))
  })
})

describe('an app that is killed before it hears of what the server has done', () => {
  /** As soon as the server has carried out such a request. */
  function killAfter(device: SimulatedDevice, op: string, path: string): void {
    const { vault } = world.network
    const { answer } = vault
    vault.answer = (request) => {
      const reply = answer(request)
      if (request.op === op && request.path === path) {
        vault.answer = answer
        device.kill()
      }
      return reply
    }
  }

  it('is in no conflict with its own texts', async () => {
    const phone = await world.startDevice('phone', { notes: { 'a.md': 'A' } })
    await world.time.run(10 * SECOND)
    // A slow disk, on which the long record of the sync does not arrive any more.
    phone.beforeChange = (_, path) =>
      new Promise((resolve) => {
        if (!path.includes('sync-metadata')) world.time.after(SECOND, resolve)
      })
    killAfter(phone, 'commit', 'b.md')
    const write = async (notes: Record<string, string>) => {
      for (const [path, text] of Object.entries(notes)) await phone.writeToDisk(path, text)
    }
    await write({ 'a.md': 'A, new', 'b.md': 'B' })
    phone.sync.syncNow()
    await world.time.run(10 * SECOND)
    expect(onServer()).toEqual({ 'a.md': 'A, new', 'b.md': 'B' })
    expect(phone.isRunning).toBe(false)

    const notes = { 'a.md': 'A, newer', 'b.md': 'B, newer' }
    await write(notes)
    phone.beforeChange = async () => undefined
    phone.start()
    await world.time.run(3 * MINUTE)
    expect(onServer()).toEqual(notes)
    expect(await notesOf(phone)).toEqual(notes)
  })

  it('keeps a note that it had deleted, and that the user has put back', async () => {
    const notes = { 'a.md': 'A', 'b.md': 'B' }
    const phone = await world.startDevice('phone', { notes })
    await world.time.run(1.5 * MINUTE)
    killAfter(phone, 'delete', 'a.md')
    const { sync } = phone
    // The sync's record has just been written, and rests.
    sync.metadata.save()
    await world.time.run(SECOND / 10)
    const remove = async () => {
      await sync.vaultFS.deleteFile('a.md')
      sync.noteLocalPathRemoved('a.md', false)
      sync.syncNowAfterLocalDelete()
    }
    void remove()
    await world.time.run(10 * SECOND)
    expect(onServer()).toEqual({ 'b.md': 'B' })
    expect(phone.isRunning).toBe(false)

    await phone.writeToDisk('a.md', 'A')
    phone.start()
    await world.time.run(3 * MINUTE)
    expect(await notesOf(phone)).toEqual(notes)
    expect(onServer()).toEqual(notes)
  })

  it('tells the server of no deletion that a full disk could not take down', async () => {
    const notes = { 'a.md': 'A', 'b.md': 'B' }
    const phone = await world.startDevice('phone', { notes })
    await world.time.run(1.5 * MINUTE)
    phone.isDiskFull = true
    const { sync } = phone
    await act(sync.vaultFS.deleteFile('a.md'))
    sync.noteLocalPathRemoved('a.md', false)
    sync.syncNowAfterLocalDelete()
    await world.time.run(10 * SECOND)
    expect(sync.getStatus().lastError).toBe('[Delete failed: a.md] No space left on device')

    await phone.writeToDisk('a.md', 'A')
    phone.kill()
    phone.isDiskFull = false
    phone.start()
    await world.time.run(3 * MINUTE)
    expect(await notesOf(phone)).toEqual(notes)
    expect(onServer()).toEqual(notes)
  })
})

it('sends a photo over a slow line from an iPhone, which tells nothing of it before the end', async () => {
  const { fetch } = world.network
  const sent = vi.spyOn(world.network, 'fetch').mockImplementation(async (url, options) => {
    if (options?.method === 'PUT') {
      await new Promise<void>((resolve) => world.time.after(3 * MINUTE, resolve))
    }
    return fetch(url, options)
  })
  const phone = await world.startDevice('iPhone', { isPhone: true, notes: { 'sea.jpg': 'waves' } })
  await world.time.run(4 * MINUTE)
  expect(onServer()).toEqual({ 'sea.jpg': 'waves' })
  expect(phone.sync.getStatus().lastError).toBe('')
  expect(sent.mock.calls.filter(([, options]) => options?.method === 'PUT')).toHaveLength(1)
})

it.each([
  ['in the open', { isPrivate: false }],
  ['encrypted', { isPrivate: true }],
])(
  'sends a photo soon after a line is good again that kept breaking amid it: %s',
  async (_, traits) => {
    const { network } = world
    const { fetch, openSocket } = network
    const requests = vi.spyOn(network, 'fetch').mockImplementation(async (url, options) => {
      if (options?.method === 'PUT') throw new TypeError('Failed to fetch')
      return fetch(url, options)
    })
    const sockets = vi.spyOn(network, 'openSocket').mockImplementation((isHeard) => {
      const socket = openSocket.call(network, isHeard)
      socket.serverEnd.close(1006, '')
      return socket
    })
    const notes = { 'sea.jpg': 'x'.repeat(100_000) }
    await world.startDevice('phone', { ...traits, notes })
    await world.time.run(65 * MINUTE)
    expect(onServer()).toEqual({})
    requests.mockImplementation(fetch)
    sockets.mockRestore()
    // After a failure, the encrypted sync rests for five minutes.
    await world.time.run(6 * MINUTE)
    expect(onServer()).toEqual(notes)
  },
)

it('sends what was written while the text before it was being copied', async () => {
  const phone = await world.startDevice('phone', { isPhone: true, notes: { 'a.md': 'tea' } })
  const { stat } = phone.disk
  phone.disk.stat = async (path) => {
    if (path.endsWith('.sync-upload-tmp')) {
      phone.disk.stat = stat
      // As long as the text before it: only its time tells them apart.
      await phone.writeToDisk('a.md', 'oil')
    }
    return stat(path)
  }
  await world.time.run(3 * MINUTE)
  expect(await notesOf(phone)).toEqual({ 'a.md': 'oil' })
  expect(onServer()).toEqual({ 'a.md': 'oil' })
})

it.each([
  ['in the open', { isPrivate: false }],
  ['encrypted', { isPrivate: true }],
  ['by the phone', { isPhone: true }],
])("puts no other note's text in the place of one: %s", async (_, traits) => {
  const notes = { 'a.md': 'tea', 'b.md': 'oil' }
  await world.startDevice('tablet', { notes })
  await world.time.run(10 * SECOND)
  const { vault } = world.network
  const read = vi.spyOn(vault, 'read')
  read.mockReturnValue(new TextEncoder().encode('oil'))
  const phone = await world.startDevice('phone', traits)
  await world.time.run(10 * SECOND)
  expect(await notesOf(phone)).toEqual({ 'b.md': 'oil' })
  read.mockRestore()
  phone.sync.syncNow()
  await world.time.run(10 * SECOND)
  expect(await notesOf(phone)).toEqual(notes)
  expect(onServer()).toEqual(notes)
})

it('is in no conflict with its own text that the server has taken late', async () => {
  const { vault } = world.network
  const { answer } = vault
  let takeLate = () => {}
  vault.answer = (request) => {
    if (request.op === 'commit') {
      vault.answer = (next) => {
        if (next.op === 'begin_upload') takeLate()
        return answer(next)
      }
      takeLate = () => {
        takeLate = () => {}
        answer(request)
      }
      throw new Error('On its way')
    }
    return answer(request)
  }
  const phone = await world.startDevice('phone', { notes: { 'a.md': 'A' } })
  await world.time.run(SECOND)
  await act(phone.sync.vaultFS.writeFileText('a.md', 'A, newer'), 2 * MINUTE)
  expect(onServer()).toEqual({ 'a.md': 'A, newer' })
  expect(await notesOf(phone)).toEqual(onServer())
})

it('keeps the notes of a renamed folder on the server until they are there again', async () => {
  const notes = { 'old/a.md': 'A', 'old/b.md': 'B' }
  const phone = await world.startDevice('phone', { notes })
  await world.time.run(1.5 * MINUTE)
  world.network.faults.add({ op: 'begin_upload', times: 2, answer: { status: 500 } })
  const rename = async () => {
    await phone.sync.vaultFS.rename('old', 'new')
    phone.sync.syncNow()
  }
  await act(rename())
  expect(onServer()).toEqual(notes)
  await world.time.run(2 * MINUTE)
  expect(onServer()).toEqual({ 'new/a.md': 'A', 'new/b.md': 'B' })
})

it('gives a note its new name on the server before there is a word in it', async () => {
  const phone = await world.startDevice('phone', { notes: { 'Untitled.md': '' } })
  await world.time.run(1.5 * MINUTE)
  const { sync } = phone
  const rename = async () => {
    await sync.vaultFS.rename('Untitled.md', 'Plans.md')
    sync.noteLocalPathRenamed('Untitled.md', 'Plans.md')
    sync.syncNowAfterLocalDelete()
  }
  await act(rename())
  expect(onServer()).toEqual({ 'Plans.md': '' })
})

it('says which note a device takes for another one', async () => {
  const phone = await world.startDevice('phone', { isPhone: true, notes: { 'Plan.md': 'mine' } })
  const { stat } = phone.disk
  phone.disk.stat = (path) => stat(path.replace('/plan.md', '/Plan.md'))
  await world.startDevice('tablet', { notes: { 'plan.md': 'theirs' } })
  await world.time.run(2.5 * MINUTE)
  expect(phone.sync.getStatus()).toMatchObject({
    state: 'error',
    lastError: '[Download failed: plan.md] This device takes its name for that of "Plan.md"',
  })
  expect(await notesOf(phone)).toEqual({ 'Plan.md': 'mine' })
})

describe('what the server says about this version of the app', () => {
  const notes = { 'a.md': 'A' }
  it('may stop writes: the rest goes on', async () => {
    await world.startDevice('tablet', { notes: { 'b.md': 'B' } })
    await world.time.run(10 * SECOND)
    const addition = { syncPolicy: { level: 'write_blocked' } }
    world.network.faults.add({ op: 'sync_state', addition })
    const phone = await world.startDevice('phone', { notes })
    await world.time.run(10 * SECOND)
    expect(phone.sync.getStatus()).toMatchObject({
      state: 'idle',
      policy: { level: 'write_blocked' },
    })
    expect(await notesOf(phone)).toEqual({ 'a.md': 'A', 'b.md': 'B' })
    expect(onServer()).toEqual({ 'b.md': 'B' })

    await world.time.run(2 * MINUTE)
    expect(onServer()).toEqual({ 'a.md': 'A', 'b.md': 'B' })
  })

  it('may stop everything: only the user can try again within half an hour', async () => {
    world.network.faults.add({ op: 'sync_state', answer: { status: 426, error: 'Too old.' } })
    const phone = await world.startDevice('phone', { notes })
    await world.time.run(29 * MINUTE)
    expect(phone.sync.getStatus()).toMatchObject({
      state: 'error',
      lastError: 'Too old.',
      policy: { level: 'blocked', message: 'Too old.' },
      stats: { totalSyncCycles: 1 },
    })
    phone.sync.syncNow()
    await world.time.run(10 * SECOND)
    expect(onServer()).toEqual(notes)
  })
})

it.each([
  ['since before the sync began', undefined],
  ['since a moment before a new text arrives', 'begin_download'],
])('leaves a note alone in which the user writes %s, and keeps both texts', async (_, op) => {
  const phone = await world.startDevice('phone', { notes: { 'a.md': 'old' } })
  const tablet = await world.startDevice('tablet')
  await world.time.run(1.5 * MINUTE)
  await act(phone.sync.vaultFS.writeFileText('a.md', 'new').then(() => phone.sync.syncNow()))
  let release = () => {}
  const beginToWrite = () => {
    const editor = { save: async () => undefined, drop: () => undefined }
    release = tablet.sync.vaultFS.unsavedTexts.hold('a.md', editor)
  }
  const { vault } = world.network
  const { answer } = vault
  vault.answer = (request) => {
    if (request.op === op) {
      vault.answer = answer
      beginToWrite()
    }
    return answer(request)
  }
  if (!op) beginToWrite()
  tablet.sync.syncNow()
  await world.time.run(3 * MINUTE)
  expect(await notesOf(tablet)).toEqual({ 'a.md': 'old' })

  await act(tablet.sync.vaultFS.writeFileText('a.md', 'old, and more'))
  release()
  await world.time.run(2 * MINUTE)
  expect(Object.values(await notesOf(tablet)).sort()).toEqual(['new', 'old, and more'])
  expect(await notesOf(tablet)).toEqual(onServer())
})

it('brings an empty note through the encrypted channel', async () => {
  await world.startDevice('phone', { isPrivate: true, notes: { 'Untitled.md': '' } })
  await world.time.run(10 * SECOND)
  const tablet = await world.startDevice('tablet', { isPrivate: true })
  await world.time.run(10 * SECOND)
  expect(await notesOf(tablet)).toEqual({ 'Untitled.md': '' })
  expect(tablet.sync.getStatus()).toMatchObject({ mode: 'private', state: 'idle' })
})

it('neither deletes nor replaces notes that were synced with another account before', async () => {
  await world.startDevice('tablet', { notes: { 'a.md': 'new', 'c.md': 'C' } })
  await world.time.run(10 * SECOND)
  const phone = await world.startDevice('phone', { notes: { 'a.md': 'old', 'b.md': 'B' } })
  const synced = (text: string, versionId: string) => ({
    hash: createHash('sha256').update(text).digest('hex'),
    size: text.length,
    versionId,
    blobVerified: true,
  })
  const files = { 'a.md': synced('old', 'their first'), 'b.md': synced('B', 'their second') }
  const known = { vaults: { [DEFAULT_VAULT_ID]: { syncSeq: 99, files } } }
  await phone.disk.write('sync-metadata.json', JSON.stringify(known))
  phone.sync.metadata.adoptLegacyMetadata('u1')
  await world.time.run(3 * MINUTE)
  expect(Object.values(await notesOf(phone)).sort()).toEqual(['B', 'C', 'new', 'old'])
  expect(await notesOf(phone)).toEqual(onServer())
})

it('goes on when the server has lost a content', async () => {
  await world.startDevice('phone', { notes: { '1011.md': 'A', 'b.md': 'B' } })
  await world.time.run(10 * SECOND)
  world.network.loseContent('b.md')
  const tablet = await world.startDevice('tablet')
  await world.time.run(10 * SECOND)
  expect(tablet.sync.getStatus()).toMatchObject({ state: 'idle', lastError: '' })
  expect(await notesOf(tablet)).toEqual({ '1011.md': 'A' })
  expect(tablet.sync.metadata.getFileState('$DEFAULT_VAULT$', 'b.md')?.remoteMissing).toBe(true)
})

it.each([
  [
    'written on',
    ({ sync }: SimulatedDevice) => sync.vaultFS.writeFileText('a.md', 'old, and more'),
  ],
  ['uploaded again', async ({ sync }: SimulatedDevice) => sync.markFileForReupload('a.md')],
])(
  'keeps a text that another device could not get, when the older one there is %s',
  async (_, change) => {
    const desk = await world.startDevice('desk', { notes: { 'a.md': 'old' } })
    await world.time.run(10 * SECOND)
    const phone = await world.startDevice('phone')
    await world.time.run(10 * SECOND)
    world.network.faults.add({ op: 'begin_download', answer: { status: 404 } })
    await act(desk.sync.vaultFS.writeFileText('a.md', 'new'), 3 * MINUTE)
    expect(await notesOf(phone)).toEqual({ 'a.md': 'old' })
    await act(change(phone), 3 * MINUTE)
    expect(onServer()).toMatchObject({ 'a.md': 'new' })
    expect(Object.keys(onServer())).toHaveLength(2)
    expect(await notesOf(phone)).toEqual(onServer())
    expect(await notesOf(desk)).toEqual(onServer())
  },
)

it('replaces no text that lost a conflict copy its place and could not be fetched', async () => {
  const desk = await world.startDevice('desk', { notes: { 'a.md': 'old' } })
  await world.time.run(10 * SECOND)
  const phone = await world.startDevice('phone')
  await world.time.run(10 * SECOND)
  phone.kill()
  await act(desk.sync.vaultFS.writeFileText('a.md', 'theirs'), MINUTE)
  await phone.writeToDisk('a.md', 'mine')
  world.network.faults.add({ op: 'begin_download', answer: { status: 404 } })
  phone.start()
  await world.time.run(MINUTE)
  expect(Object.values(await notesOf(phone))).toEqual(['mine'])
  await act(phone.sync.vaultFS.writeFileText('a.md', 'anew'), 3 * MINUTE)
  expect([...new Set(Object.values(onServer()))].sort()).toEqual(['anew', 'mine', 'theirs'])
})

it('makes one copy, however long somebody writes on in a note whose newer text is lost', async () => {
  const desk = await world.startDevice('desk', { notes: { 'a.md': 'old' } })
  await world.time.run(10 * SECOND)
  const phone = await world.startDevice('phone')
  await world.time.run(10 * SECOND)
  phone.kill()
  await act(desk.sync.vaultFS.writeFileText('a.md', 'new'), MINUTE)
  world.network.loseContent('a.md')
  phone.start()
  await world.time.run(MINUTE)
  // An open note follows its file, but for a conflict copy.
  let open = 'a.md'
  phone.sync.onFilesChanged((change) => {
    const isMoved = change.type === 'moved' && change.path === open
    if (isMoved && !isSyncConflictPath(change.newPath)) open = change.newPath
  })
  for (const text of ['old, 1', 'old, 1, 2', 'old, 1, 2, 3']) {
    await act(phone.sync.vaultFS.writeFileText(open, text), 3 * MINUTE)
  }
  expect(Object.values(await notesOf(phone)).sort()).toEqual(['old, 1', 'old, 1, 2, 3'])
  expect(await notesOf(desk)).toEqual({ ...(await notesOf(phone)), 'a.md': 'new' })
  // The copy of the same text has its place already, and its note has gone on.
  await act(phone.sync.vaultFS.writeFileText('a.md', 'old, 1'), 3 * MINUTE)
  expect(await notesOf(phone)).toEqual({ ...onServer(), 'a.md': undefined })
})

it('fetches a note later when its request never reached the server', async () => {
  await world.startDevice('phone', { notes: { 'a.md': 'A' } })
  await world.time.run(10 * SECOND)
  const { fetch } = world.network
  let requests = 0
  vi.spyOn(world.network, 'fetch').mockImplementation(async (url, options) => {
    requests += 1
    return requests === 2 ? new Response('No such page', { status: 404 }) : fetch(url, options)
  })
  const tablet = await world.startDevice('tablet')
  await world.time.run(10 * SECOND)
  expect(tablet.sync.getStatus().state).toBe('error')
  await world.time.run(MINUTE)
  expect(await notesOf(tablet)).toEqual({ 'a.md': 'A' })
})

it('finds a note of which it has lost all trace, also when its first attempt fails', async () => {
  const notes = { 'a.md': 'A', 'b.md': 'B' }
  const phone = await world.startDevice('phone', { notes })
  await world.time.run(1.5 * MINUTE)
  await phone.disk.removeFile('users/u1/vault/a.md')
  phone.sync.metadata.removeFileState('$DEFAULT_VAULT$', 'a.md')
  world.network.faults.add({ op: 'begin_download', answer: { status: 500 } })
  await world.time.run(3 * MINUTE)
  expect(await notesOf(phone)).toEqual(notes)
  expect(onServer()).toEqual(notes)
})

it('waits for Wi-Fi, unless the user allows cellular data', async () => {
  const phone = await world.startDevice('phone', { notes: { 'a.md': 'A' } })
  phone.connectionType = 'cellular'
  await world.time.run(10 * SECOND)
  expect(phone.sync.getStatus()).toMatchObject({ state: 'paused_cellular', lastError: '' })
  expect(onServer()).toEqual({})

  const settings = { syncEnabled: true, privateSyncEnabled: false, allowCellularSync: true }
  phone.sync.updateSettings(settings)
  await world.time.run(10 * SECOND)
  expect(onServer()).toEqual({ 'a.md': 'A' })
})

it('stops before the next file when the user forbids cellular data', async () => {
  const notes = Object.fromEntries(Array.from({ length: 20 }, (_, n) => [`${n}.md`, `note ${n}`]))
  const phone = await world.startDevice('phone', { notes })
  phone.connectionType = 'cellular'
  const settings = { syncEnabled: true, privateSyncEnabled: false }
  phone.sync.updateSettings({ ...settings, allowCellularSync: true })
  await world.time.run(SECOND)
  phone.sync.updateSettings({ ...settings, allowCellularSync: false })
  await world.time.run(10 * SECOND)
  expect(phone.sync.getStatus().state).toBe('paused_cellular')
  expect(world.network.notes().size).toBeGreaterThan(0)
  expect(world.network.notes().size).toBeLessThan(20)

  phone.connectionType = 'wifi'
  await world.time.run(1.5 * MINUTE)
  expect(onServer()).toEqual(notes)
})

it('sends no further note in the open once they are to travel encrypted', async () => {
  const notes = Object.fromEntries(Array.from({ length: 20 }, (_, n) => [`${n}.md`, `note ${n}`]))
  const phone = await world.startDevice('phone', { notes })
  await world.time.run(SECOND)
  expect(world.network.notes().size).toBeGreaterThan(0)
  expect(world.network.notes().size).toBeLessThan(20)

  const request = vi.spyOn(world.network, 'fetch')
  phone.sync.updateSettings({ syncEnabled: true, privateSyncEnabled: true })
  await world.time.run(1.5 * MINUTE)
  expect(request.mock.calls.filter(([, { method } = {}]) => method === 'PUT')).toEqual([])
  expect(onServer()).toEqual(notes)
})

it('touches nothing any more once the account has gone', async () => {
  const paths = Array.from({ length: 60 }, (_, index) => [`${index}.md`, `note ${index}`])
  const phone = await world.startDevice('phone', { notes: Object.fromEntries(paths) })
  await world.time.run(MINUTE)
  phone.kill()
  const tablet = await world.startDevice('tablet')
  await world.time.run(SECOND / 2)
  const { filesDownloaded } = tablet.sync.getStatus().stats
  expect(filesDownloaded).toBeGreaterThan(0)
  expect(filesDownloaded).toBeLessThan(60)

  const request = vi.spyOn(world.network.vault, 'answer')
  // Whatever still came would end up among somebody else's notes.
  const leave = async () => {
    await tablet.sync.stop()
    tablet.sync.vaultFS.setRootDir('anonymous/vault')
  }
  await act(leave())
  const requests = request.mock.calls.length
  await world.time.run(10 * MINUTE)
  expect(request).toHaveBeenCalledTimes(requests)
  expect(tablet.sync.getStatus()).toMatchObject({ mode: 'none', state: 'idle' })
  expect((await tablet.disk.list('')).map(({ name }) => name)).toEqual(['users'])
})

it('tells each account how much of its storage is used, also when it is as much as before', async () => {
  const phone = await world.startDevice('phone')
  const onUsage = vi.fn()
  phone.sync.setResourceUsageListener(onUsage)
  await world.time.run(1.5 * MINUTE)
  expect(onUsage).toHaveBeenCalledOnce()
  await act(phone.sync.stop())
  phone.sync.configure({ accessToken: 'token', webUrl: 'http://server', env: 'prod' })
  phone.sync.updateSettings({ syncEnabled: true, privateSyncEnabled: false })
  await world.time.run(10 * SECOND)
  expect(onUsage).toHaveBeenCalledTimes(2)
})

it('fetches notes again that are empty here, when the user asks for it', async () => {
  await world.startDevice('phone', { notes: { 'a.md': 'A', 'b.md': 'B' } })
  await world.time.run(10 * SECOND)
  const tablet = await world.startDevice('tablet')
  await world.time.run(10 * SECOND)
  await tablet.writeToDisk('a.md', '')
  const restored = tablet.sync.forceRestoreFromRemote()
  await expect(tablet.sync.forceRestoreFromRemote()).rejects.toThrow(
    'Sync is already in progress. Try again in a moment.',
  )
  await act(restored)
  expect(await restored).toEqual({ restored: 1, failed: 0, skipped: 1 })
  expect(await notesOf(tablet)).toEqual({ 'a.md': 'A', 'b.md': 'B' })
})
