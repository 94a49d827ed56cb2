import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ChatStore } from '../../server/chats/store'
import { MediaStore } from '../../server/core/state/media-store'
import { StateFolder } from '../../server/core/state/state-folder'
import { Vault } from '../../server/sync/vault'
import { openVaultStore } from '../../server/sync/vault-store'
import { median, type Result } from './result'

const FEW = 100
const MANY_NOTES = 20_000
const MANY_CHATS = 5_000
const ROUNDS = 300

/** What the server does for one request must not depend on how much it holds. */
export function measureServerWork(): Result[] {
  return [
    {
      what: 'Server: a sync request, 20,000 notes vs. 100',
      measured: workForUpload(MANY_NOTES) / workForUpload(FEW),
      unit: '×',
      limit: 2,
    },
    {
      what: 'Server: a page of chats, 5,000 vs. 100',
      measured: workForListing(MANY_CHATS) / workForListing(FEW),
      unit: '×',
      limit: 2,
    },
  ]
}

function workForUpload(notes: number): number {
  return withState((state) => {
    const { record, contents } = openVaultStore(state, 'me')
    record.atomically(() => {
      for (let n = 0; n < notes; n++) {
        const about = { versionId: `v${n}`, hash: `${n}`, size: 10, deleted: false }
        record.changeRow({ path: `Folder ${n % 100}/Note ${n}.md`, ...about })
      }
    })
    let ids = 0
    const vault = new Vault(record, contents, {
      now: Date.now,
      newId: () => `new${++ids}`,
      totalBytes: 1024 ** 3,
      maxFileBytes: 1024 ** 2,
      transferOf: () => ({ url: '' }),
    })
    return typicalWork((round) => {
      vault.answer({ op: 'sync_state', since: notes })
      vault.answer({ op: 'begin_upload', path: `New ${round}.md`, baseHash: 'h', size: 10 })
    })
  })
}

function workForListing(count: number): number {
  return withState((state) => {
    const chats = new ChatStore(state, new MediaStore(state))
    for (let n = 0; n < count; n++) chats.create('me', { title: `Chat ${n}` })
    return typicalWork(() => chats.listed('me', 'active').slice(0, 50))
  })
}

function withState(measure: (state: StateFolder) => number): number {
  const folder = mkdtempSync(join(tmpdir(), 'orbel-bench-'))
  const state = new StateFolder(folder)
  try {
    return measure(state)
  } finally {
    state.close()
    rmSync(folder, { recursive: true, force: true })
  }
}

/** The middle of many: whatever else the machine does falls on few of them. */
function typicalWork(work: (round: number) => unknown): number {
  const times = Array.from({ length: ROUNDS }, (_, round) => {
    const begin = performance.now()
    work(round)
    return performance.now() - begin
  })
  return median(times)
}
