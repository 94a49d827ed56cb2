import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strToU8, unzipSync } from 'fflate'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Account } from '../../account/accounts'
import { StateFolder } from '../../core/state/state-folder'
import type { VaultFiles } from '../../sync/vault-files'
import { ProgramStore } from '../program/program-store'
import { packageOf, smallProgram, strangePublisher } from '../test-programs'
import { Backups } from './backups'
import { dataFiles, programFiles } from './installed-files'
import {
  digestOf,
  type ProgramPackage,
  readPackage,
  signProgram,
  writePackage,
} from './package-file'
import { PackageImport } from './package-import'
import { Publishers } from './publishers'

const ann = { id: 'ann', username: 'ann' } as Account
let folder: string
let state: StateFolder
let programs: ProgramStore
let files: VaultFiles
let backups: Backups
let packages: PackageImport
let publishers: Publishers
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orbel-backups-'))
  state = new StateFolder(folder)
  programs = new ProgramStore(state)
  publishers = new Publishers(state)
  files = programs.filesOf(ann.id)
  backups = new Backups({ accounts: { all: () => [ann] } as never, state }, programs, publishers)
  packages = new PackageImport(programs, publishers, backups)
  vi.useFakeTimers({ toFake: ['Date'] })
  return () => {
    vi.useRealTimers()
    state.close()
    rmSync(folder, { recursive: true })
  }
})

const DATA = 'miniprog_data/diary'
function install(): void {
  for (const [path, content] of Object.entries(unzipSync(packageOf(smallProgram('Diary'))))) {
    files.write(`miniprog/diary/${path}`, content)
  }
}

/** Programs may keep this much; packages from strangers may not hold it. */
test('all that a program may keep comes back from its backup', () => {
  install()
  const large = 'x'.repeat(21 * 1024 * 1024)
  files.write(`${DATA}/large.txt`, large)
  files.atomically(() => {
    for (let n = 1; n < 500; n++) files.write(`${DATA}/${n}.json`, '1')
  })
  backups.backUp(ann, 'diary', 'manual')
  files.remove(DATA)
  const [backup] = backups.list(ann, 'diary')
  backups.restore(ann, backup?.path ?? '')
  expect(files.list(DATA)).toHaveLength(500)
  expect(files.readText(`${DATA}/large.txt`) === large).toBe(true)
})

test.each([
  ['more than can be read again', Array.from({ length: 1000 }, (_, n) => `${n}`)],
  ['a name that no package may hold', ['a /b']],
])('a backup of %s fails when it is made', (_, names) => {
  install()
  files.atomically(() => {
    for (const name of names) files.write(`${DATA}/${name}`, '1')
  })
  expect(() => backups.backUp(ann, 'diary', 'manual')).toThrow()
  expect(backups.list(ann)).toEqual([])
})

test('who looks for the last good backup finds it behind all that they have tried', () => {
  install()
  backups.changeSchedule(ann, { keep: 2 })
  const change = (text: string) => {
    files.write(`${DATA}/a.txt`, text)
    vi.setSystemTime(Date.now() + 1000)
  }
  const reasons = () => backups.list(ann, 'diary').map(({ reason }) => reason)
  const restore = (path = '') => {
    vi.setSystemTime(Date.now() + 1000)
    backups.restore(ann, path)
    return files.readText(`${DATA}/a.txt`)
  }
  for (const text of ['good', 'bad']) {
    change(text)
    backups.backUp(ann, 'diary', 'manual')
  }
  const [bad, good] = backups.list(ann, 'diary').map(({ path }) => path)
  // Nothing is lost that isn't in a backup already.
  expect(restore(bad)).toBe('bad')
  expect(reasons()).toEqual(['manual', 'manual'])
  for (let tried = 0; tried < 3; tried++) {
    change(`written by the program that was tried: ${tried}`)
    expect(restore(bad)).toBe('bad')
  }
  expect(restore(good)).toBe('good')
  expect(reasons()).toEqual([...Array(3).fill('pre-restore'), 'manual', 'manual'])

  // Later ones make room among their own kind.
  change('better')
  backups.backUp(ann, 'diary', 'manual')
  expect(reasons()).toEqual(['manual', 'pre-restore', 'pre-restore', 'manual'])

  // What is in a backup that the user has deleted is in none.
  files.remove('miniprog/backup/diary')
  expect(backups.backUpAll(ann, 'manual').backedUp).toEqual(['diary'])
})

type Version = (version: string, data?: object) => ProgramPackage

/** Versions of a program that somebody publishes. */
function publisher(ns: string, own = strangePublisher(ns)): Version {
  return (version, data = {}) => {
    const files = unzipSync(packageOf(smallProgram('Diary', { version })))
    const program = new Map(Object.entries(files))
    const texts = Object.entries(data).map(([name, text]) => [name, strToU8(String(text))] as const)
    const signature = signProgram('diary', digestOf(program), own)
    return readPackage(writePackage({ program, data: new Map(texts) }, signature))
  }
}

const wishes = { acceptRisk: false, language: 'en' } as const

test("a backup bears its publisher's signature until the user changes the program", () => {
  packages.import(ann, publisher('u.bob')('1.0.0'), wishes)
  const signerNow = () => {
    vi.setSystemTime(Date.now() + 1000)
    backups.backUp(ann, 'diary', 'manual')
    const [backup] = backups.list(ann, 'diary')
    return readPackage(files.read(backup?.path ?? '') ?? new Uint8Array()).origin?.ns
  }
  expect(signerNow()).toBe('u.bob')
  const [first] = backups.list(ann, 'diary')
  files.write('miniprog/diary/pages/main.html', 'Mine')
  expect(signerNow()).toBe('u.ann')
  backups.restore(ann, first?.path ?? '')
  expect(signerNow()).toBe('u.bob')
})

test.each([
  ['deleted', () => programs.remove(ann.id, 'diary', { keepData: true })],
  ['deleted among the notes', () => void files.remove('miniprog/diary')],
])('the data of a program that was %s is for its publisher and the user alone', (_, remove) => {
  const bob = publisher('u.bob')
  packages.import(ann, bob('1.0.0', { 'a.txt': 'for Bob' }), wishes)
  files.write('miniprog/diary/pages/main.html', 'Mine')
  backups.backUp(ann, 'diary', 'manual')
  const [backup] = backups.list(ann, 'diary')
  const changedByAnn = readPackage(files.read(backup?.path ?? '') ?? new Uint8Array())
  remove()
  const eve = publisher('u.eve')('2.0.0', { 'a.txt': 'for Eve' })
  const detail = { pkg: 'diary', suggestion: 'diary-2', upgrade: undefined }
  const refusal = expect.objectContaining({ code: 'OPK_PKG_EXISTS', details: { detail } })
  expect(() => packages.import(ann, eve, wishes)).toThrow(refusal)
  packages.import(ann, eve, { ...wishes, as: 'diary-2' })
  expect(files.readText('miniprog_data/diary-2/a.txt')).toBe('for Eve')
  for (const known of [bob('1.1.0'), changedByAnn]) {
    expect(packages.import(ann, known, wishes)).toMatchObject({ pkg: 'diary' })
    remove()
  }
  expect(files.readText(`${DATA}/a.txt`)).toBe('for Bob')
})

/** Agrees to whatever replacing the program means. */
function importAnyway(incoming: ProgramPackage): void {
  const installed = programs.find(ann.id, 'diary')
  const upgrade = installed && packages.report(ann, installed, incoming, 'en').token
  packages.import(ann, incoming, { ...wishes, upgrade, acceptRisk: true })
  vi.setSystemTime(Date.now() + 1000)
}

const putBack = () => backups.restore(ann, backups.list(ann, 'diary')[0]?.path ?? '')

/** Puts a file among the backups that this server hasn't made. */
function addBackup(file: Uint8Array): void {
  const time = new Date().toISOString().replace(/[:.]/g, '-')
  files.write(`miniprog/backup/diary/${time}.manual.opk`, file)
}

/** As older servers made them of what the user had written or changed. */
function addOldBackup(): void {
  const program = programFiles(files, 'diary')
  const signature = signProgram('diary', digestOf(program), publishers.of(ann))
  addBackup(writePackage({ program, data: dataFiles(files, 'diary') }, signature))
}

test.each<[string, 'ann' | 'bob' | 'nobody', (bob: Version, eve: Version) => void]>([
  [
    'Eve signs the very files of an installed program',
    'bob',
    (bob, eve) => {
      importAnyway(bob('1.0.0'))
      importAnyway(eve('1.0.0'))
    },
  ],
  [
    'Eve signs those of a program that has left its data',
    'bob',
    (bob, eve) => {
      importAnyway(bob('1.0.0', { 'a.txt': 'for Bob' }))
      programs.remove(ann.id, 'diary', { keepData: true })
      importAnyway(eve('1.0.0'))
    },
  ],
  [
    'Eve signs those of the user',
    'ann',
    (_, eve) => {
      install()
      importAnyway(eve('1.0.0'))
    },
  ],
  [
    "the user's program is back in the place of Eve's",
    'ann',
    (_, eve) => {
      install()
      importAnyway(eve('1.1.0'))
      putBack()
    },
  ],
  [
    "it is back from a backup that doesn't say whose it was",
    'ann',
    (_, eve) => {
      install()
      addOldBackup()
      const [{ path = '' } = {}] = backups.list(ann, 'diary')
      importAnyway(eve('1.1.0'))
      backups.restore(ann, path)
    },
  ],
  [
    "a version of Bob's that the user has changed is back",
    'bob',
    (bob) => {
      importAnyway(bob('1.0.0'))
      files.write('miniprog/diary/pages/main.html', 'Mine')
      importAnyway(bob('1.1.0'))
      putBack()
    },
  ],
  [
    "it is back in the place of Eve's",
    'bob',
    (bob, eve) => {
      importAnyway(bob('1.0.0'))
      files.write('miniprog/diary/pages/main.html', 'Mine')
      importAnyway(eve('1.1.0'))
      putBack()
    },
  ],
  [
    "a program that nobody has signed is back in the place of Eve's",
    'nobody',
    (_, eve) => {
      importAnyway(readPackage(packageOf(smallProgram('Diary'))))
      importAnyway(eve('1.1.0'))
      putBack()
    },
  ],
  [
    'a file that nobody has signed is among the backups, and is put back',
    'nobody',
    (bob) => {
      importAnyway(bob('1.0.0'))
      addBackup(packageOf(smallProgram('Diary', { version: '1.1.0' })))
      putBack()
    },
  ],
])('when %s, %s can update it without a warning', (_, owner, happen) => {
  const everybody = {
    ann: publisher('u.ann', publishers.of(ann)),
    bob: publisher('u.bob'),
    eve: publisher('u.eve'),
  }
  happen(everybody.bob, everybody.eve)
  const trusted = Object.entries(everybody).flatMap(([name, version]) => {
    const installed = programs.get(ann.id, 'diary')
    return packages.report(ann, installed, version('2.0.0'), 'en').samePublisher ? name : []
  })
  expect(trusted).toEqual(owner === 'nobody' ? [] : [owner])
})

test("a stranger's program that is put back doesn't get what the user has opened to their own", () => {
  importAnyway(readPackage(packageOf(smallProgram('Diary', { version: '1.1.0' }))))
  backups.backUp(ann, 'diary', 'manual')
  const [{ path: strangers = '' } = {}] = backups.list(ann, 'diary')
  programs.remove(ann.id, 'diary')
  install()
  const { record } = programs.get(ann.id, 'diary')
  record.grants = [{ pathPrefix: 'Journal', access: 'read' }]
  backups.restore(ann, strangers)
  expect(record.grants).toEqual([])
})

test('only the data come back from a backup of the very program that is installed', () => {
  importAnyway(publisher('u.bob')('1.0.0'))
  files.write('miniprog/diary/pages/main.html', 'Mine')
  files.write(`${DATA}/a.txt`, 'Old')
  const { record } = programs.get(ann.id, 'diary')
  record.grants = [{ pathPrefix: 'Journal', access: 'read' }]
  addOldBackup()
  files.write(`${DATA}/a.txt`, 'New')
  putBack()
  expect(files.readText(`${DATA}/a.txt`)).toBe('Old')
  expect(record).toMatchObject({ grants: [{ pathPrefix: 'Journal' }], origin: { ns: 'u.bob' } })
})

test.each([
  ['that updates a program', () => importAnyway(publisher('u.eve')('1.1.0'))],
  [
    'that puts back a backup',
    () => {
      addBackup(packageOf(smallProgram('Diary', { version: '1.1.0' })))
      putBack()
    },
  ],
  [
    'that installs over deleted files',
    () => {
      files.remove('miniprog/diary')
      importAnyway(publisher('u.eve')('1.1.0'))
    },
  ],
])("a server %s and is killed leaves a stranger nothing of the user's program", (_, replace) => {
  install()
  const { record, save } = programs.get(ann.id, 'diary')
  record.grants = [{ pathPrefix: 'Journal', access: 'read' }]
  save()
  state.flush()
  replace()
  // The new files are on the disk already, and what else has changed still waits to be written.
  const onDisk = JSON.parse(readFileSync(join(folder, 'ann/miniprog/diary.json'), 'utf8'))
  expect(onDisk.grants).toEqual([])
})

test('an update that fails takes nothing from the program that stays', () => {
  install()
  const { record } = programs.get(ann.id, 'diary')
  record.grants = [{ pathPrefix: 'Journal', access: 'read' }]
  vi.spyOn(state.writes, 'writeNow').mockImplementationOnce(() => {
    throw new Error('The disk is full')
  })
  expect(() => importAnyway(publisher('u.eve')('1.1.0'))).toThrow('The disk is full')
  expect(programs.get(ann.id, 'diary').manifest.version).toBe('1.0.0')
  expect(record.grants).toHaveLength(1)
  expect(record.origin).toBeUndefined()
})
