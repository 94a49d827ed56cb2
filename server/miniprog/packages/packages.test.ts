import { strToU8, unzipSync, zipSync } from 'fflate'
import { beforeEach, expect, test } from 'vitest'
import { signInTo, startTestServer } from '../../test-server'
import { packageOf, serviceOf, smallProgram, strangePublisher } from '../test-programs'
import { digestOf, readPackage, signProgram, writePackage } from './package-file'

let service: ReturnType<typeof serviceOf>
// Each try of a test begins with a new server: what the last one has left there would fail it.
beforeEach(async () => {
  const server = await startTestServer()
  service = serviceOf(await signInTo(server))
  return server.stop
})

const notes = (version: string, more = {}) =>
  packageOf(smallProgram('Notes Lite', { version, ...more }))

test('an installed program is replaced only by what the user has agreed to', async () => {
  const first = await service.import(
    packageOf({ ...smallProgram('Notes Lite'), 'data/a.json': '[1]', 'data/b.json': '[2]' }),
  )
  expect(first.data.app).toMatchObject({ pkg: 'notes-lite', files: 2, dataFiles: 2 })

  const clash = await service.import(notes('1.1.0', { permissions: { ai: { reason: 'Why' } } }))
  expect(clash).toMatchObject({ status: 409, data: { code: 'OPK_PKG_EXISTS' } })
  const { suggestion, upgrade } = clash.data.detail
  expect(suggestion).toBe('notes-lite-2')
  expect(upgrade).toMatchObject({
    samePublisher: false,
    incoming: { version: '1.1.0', publisher: { kind: 'unknown' } },
    added: [{ kind: 'capability', name: 'ai', reason: 'Why' }],
    reach: { dataFiles: 2 },
  })

  const agreed = `?upgrade=${upgrade.token}`
  expect((await service.import(notes('1.1.0'), `${agreed}&acceptRisk=1`)).data.code).toBe(
    'UPGRADE_CHANGED',
  )
  const next = notes('1.1.0', { permissions: { ai: { reason: 'Why' } } })
  expect((await service.import(next, agreed)).data.code).toBe('UPGRADE_RISK')
  const { data } = await service.import(next, `${agreed}&acceptRisk=1`)
  expect(data.app).toEqual({ upgraded: true, name: 'Notes Lite', version: '1.1.0' })
  expect((await service.call('notes-lite', 'data.read', { name: 'a.json' })).data.value).toEqual([
    1,
  ])

  const older = await service.import(notes('1.0.0'))
  expect(older.data.detail.upgrade.blocked).toBe('DOWNGRADE')
  const copy = await service.import(notes('1.0.0'), '?as=notes-lite-2')
  expect(copy.data.app.pkg).toBe('notes-lite-2')
})

test('a package is installed whatever script its name is in, and its next version meets it', async () => {
  const list = { en: 'Packing list', zh: '行李清单' }
  const first = await service.import(packageOf(smallProgram('行李清单')))
  expect(first.data.app).toMatchObject({ name: '行李清单', files: 2 })
  const next = await service.import(packageOf(smallProgram('行李清单', { version: '1.1.0' })))
  expect(next.data).toMatchObject({ code: 'OPK_PKG_EXISTS', detail: { pkg: first.data.app.pkg } })
  const other = await service.import(packageOf(smallProgram('2048')))
  expect(other.data.app.pkg).not.toBe(first.data.app.pkg)
  const both = await service.import(packageOf(smallProgram('Packing list', { name: list })))
  expect(both.data.app.pkg).toBe('packing-list')
  for (const name of ['日记 App', '账本 App', 'Café']) {
    expect((await service.import(packageOf(smallProgram(name)))).data.app).toMatchObject({ name })
  }
})

test('what keeps a program from opening is told when it is imported', async () => {
  const lame = { 'manifest.json': { name: 'Lame', version: '1', pages: ['main'], hosts: 'web' } }
  expect((await service.import(packageOf(lame))).data.app.warnings).toEqual([
    expect.stringContaining('"hosts"'),
    'pages/main.html is missing',
  ])
})

test('a backup brings back program and data, and can itself be brought back from', async () => {
  await service.import(packageOf({ ...smallProgram('Diary'), 'data/a.json': '"old"' }))
  await service.send('POST', '/backup', { pkg: 'diary' })
  await service.call('diary', 'data.write', { name: 'a.json', value: 'new' })
  await service.call('diary', 'data.write', { name: 'b.json', value: 'new' })
  const [backup] = (await service.send('GET', '/backup?pkg=diary')).data.backups
  expect(backup).toMatchObject({ reason: 'manual' })
  expect((await service.send('POST', '/backup/restore', { path: backup.path })).data.version).toBe(
    '1.0.0',
  )
  const read = async (name: string) =>
    (await service.call('diary', 'data.read', { name })).data.value
  expect([await read('a.json'), await read('b.json')]).toEqual(['old', null])
  const { data } = await service.send('GET', '/backup?pkg=diary')
  expect(data.backups.map(({ reason }: { reason: string }) => reason)).toEqual([
    'pre-restore',
    'manual',
  ])
  expect((await service.send('POST', '/backup/restore', { path: 'Welcome.md' })).status).toBe(404)

  await service.send('POST', '/backup', {})
  expect((await service.send('POST', '/backup', {})).data).toMatchObject({
    backedUp: [],
    errors: [],
  })
})

test("a publisher's signature is worth nothing on other files", () => {
  const program = new Map(Object.entries(unzipSync(packageOf(smallProgram('Signed')))))
  const signature = signProgram('signed', digestOf(program), strangePublisher('u.ann'))
  const bytes = writePackage({ program, data: new Map() }, signature)
  expect(readPackage(bytes)).toMatchObject({ pkg: 'signed', origin: { ns: 'u.ann' } })
  const changed = { ...unzipSync(bytes), 'pages/main.html': strToU8('<h1>Mine</h1>') }
  expect(readPackage(zipSync(changed)).origin).toBeUndefined()
})

test('the publisher name changes once', async () => {
  const { data } = await service.send('GET', '/publisher')
  expect(data.publisher).toMatchObject({ namespace: 'u.demo', canChange: true })
  expect((await service.send('PUT', '/publisher', { handle: 'No' })).status).toBe(400)
  expect((await service.send('PUT', '/publisher', { handle: 'official' })).status).toBe(409)
  const changed = await service.send('PUT', '/publisher', { handle: 'ann' })
  expect(changed.data.publisher).toMatchObject({ canChange: false, formerHandle: 'demo' })
  expect((await service.send('PUT', '/publisher', { handle: 'bob' })).status).toBe(409)
})

/** The size of the first entry as its headers tell it. */
function withFalseSize(bytes: Uint8Array, size: number): Uint8Array {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  for (let at = 0; at + 4 < bytes.length; at++) {
    const mark = view.getUint32(at, true)
    if (mark === 0x04034b50) view.setUint32(at + 22, size, true)
    if (mark === 0x02014b50) view.setUint32(at + 24, size, true)
  }
  return bytes
}

const bomb = () => zipSync({ 'manifest.json': new Uint8Array(30 * 1024 * 1024) })

test.each([
  ['no package', () => new Uint8Array([1, 2, 3])],
  ['nothing', () => new Uint8Array()],
  ['no manifest', () => packageOf({ 'a.txt': 'a' })],
  ['a way out', () => packageOf({ ...smallProgram('Out'), '../../Welcome.md': 'x' })],
  ['another way out', () => packageOf({ ...smallProgram('Out'), 'data/../../a.md': 'x' })],
  ['too much', bomb],
  ['too much that looks small', () => withFalseSize(bomb(), 10)],
])('refuses a file with %s', async (_, make) => {
  const before = (await service.send('GET', '/apps')).data.apps.length
  expect(await service.import(make())).toMatchObject({ status: 422, data: { code: 'OPK_INVALID' } })
  expect((await service.send('GET', '/apps')).data.apps).toHaveLength(before)
})
