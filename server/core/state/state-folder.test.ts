import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { kill, startProcess, startServerProcess } from '../../test-process'
import { signInTo, startTestServer } from '../../test-server'
import { BrokenStateError, StateFolder } from './state-folder'

// Whole servers start in processes of their own, which takes a busy machine its time.
vi.setConfig({ testTimeout: 120_000 })

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orbel-state-'))
  return () => rmSync(folder, { recursive: true, force: true })
})

test.each([
  ['killed', '', 20],
  ['on a full disk', "trap '' XFSZ; ulimit -f 700;", Number.POSITIVE_INFINITY],
])('a server that is %s loses nothing that it has confirmed', async (_, limit, most) => {
  const { child, url } = await startServerProcess(folder, limit)
  const device = await signInTo({ url })
  const confirmed: string[] = []
  for (let status = 200; status === 200 && confirmed.length < most; ) {
    const title = `chat ${confirmed.length} ${'x'.repeat(180)}`
    const answer = await device.send('POST', '/api/chat/sessions', { title })
    status = answer.status
    if (status === 200) confirmed.push((answer.data as { id: string }).id)
    else expect(status).toBeGreaterThanOrEqual(500)
  }
  await kill(child)

  const restarted = await startTestServer({ stateFolder: folder })
  onTestFinished(restarted.stop)
  const again = await signInTo(restarted)
  const missing = await Promise.all(
    confirmed.map(async (id) => (await again.send('GET', `/api/chat/sessions/${id}`)).status),
  )
  expect(missing.filter((status) => status !== 200)).toEqual([])
  expect(confirmed.length).toBeGreaterThan(10)
})

test('of several servers that start at once, one gets the folder', async () => {
  const open = `import { StateFolder } from './server/core/state/state-folder.ts'
    new StateFolder(process.env.ORBEL_STATE)
    console.log('mine')
    setInterval(() => {}, 1000)`
  const command = `exec node --import tsx --input-type=module -e "${open}"`
  const starts = Array.from({ length: 3 }, () => startProcess(command, folder, /mine/))
  const outcomes = await Promise.all(starts)
  expect(outcomes.filter(({ found }) => found)).toHaveLength(1)
})

test('one record that cannot be written holds up neither the others nor the end', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const state = new StateFolder(folder)
  const endless: Record<string, unknown> = {}
  endless.self = endless
  state.record('bad', () => endless).save()
  state.record('good', () => ({ kept: true })).save()
  state.close()
  const again = new StateFolder(folder)
  expect(again.find('good')?.value).toEqual({ kept: true })
  again.close()
})

test('what changes after the end, or could not be written before it, is left alone', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(console, 'error').mockReturnValue()
  const state = new StateFolder(folder)
  const write = vi.fn(() => {
    throw new Error('The disk is full')
  })
  state.writes.add({ name: 'early', write })
  state.close()
  state.writes.add({ name: 'late', write })
  vi.advanceTimersByTime(60_000)
  expect(write).toHaveBeenCalledOnce()
})

test('a damaged state is named, and what could not be written leaves nothing behind', () => {
  const state = new StateFolder(folder)
  state.writeFile('taken/file', new Uint8Array(1))
  expect(() => state.writeFile('taken', new Uint8Array(1))).toThrow()
  expect(existsSync(join(folder, 'taken.new'))).toBe(false)
  state.close()
  writeFileSync(join(folder, 'rows', 'data.mdb'), 'no database'.repeat(1000))
  expect(() => new StateFolder(folder)).toThrow(BrokenStateError)
})

test('no other user of the machine can read the chats, even in a folder that lets everyone in', () => {
  chmodSync(folder, 0o755)
  const readable = () =>
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .filter(({ parentPath, name }) => statSync(join(parentPath, name)).mode & 0o077)
      .map(({ name }) => name)
  const use = () => {
    const state = new StateFolder(folder)
    expect(readable()).toEqual([])
    state.rows.put('chat', 'Hello')
    state.record('person/secrets', () => ({})).save()
    state.close()
    expect(readable()).toEqual([])
    expect(statSync(join(folder, 'person')).mode & 0o077).toBe(0)
  }
  use()
  // As a copy may be put back.
  for (const opened of ['rows', 'person']) chmodSync(join(folder, opened), 0o755)
  for (const opened of ['rows/data.mdb', 'person/secrets.json']) {
    chmodSync(join(folder, opened), 0o644)
  }
  use()
})

test('what fails in repeated work is told, and ends neither the server nor that work', async () => {
  const told = vi.spyOn(console, 'error').mockReturnValue()
  const state = new StateFolder(folder)
  const runs = { sync: 0, async: 0 }
  state.repeat(1, () => {
    runs.sync += 1
    throw new Error('at once')
  })
  state.repeat(1, async () => {
    runs.async += 1
    throw new Error('later')
  })
  await vi.waitFor(() => expect(Math.min(runs.sync, runs.async)).toBeGreaterThan(2))
  state.close()
  for (const message of ['at once', 'later']) {
    expect(told).toHaveBeenCalledWith(expect.any(String), expect.objectContaining({ message }))
  }
})
