/*
 * Runs a SyncManager as the app of one device, on a disk in memory, a simulated network and a
 * virtual clock. Each start makes a new life and a host bound to it; disk calls, requests, socket
 * events and timers look at that life before they go on. A kill ends the life, so what the old app
 * waits for stays pending, while the disk remains for the next start. Writing to the disk or
 * reading the notes from outside skips the delays and failures that the app meets.
 */
import type { SeededRandom } from '@/foundation/values/seeded-random'
import type { DataFiles } from '@/platform/files/files'
import { createMemoryFiles } from '@/platform/files/files.memory'
import type { ConnectionType } from '@/platform/host'
import { SyncManager } from '@/vault/sync/manager'
import { type SyncHost, sendNatively } from '@/vault/wire/host'
import { openSyncLine, sendBy } from '@/vault/wire/line/sync-line'
import { nodeFrameCrypto } from '../frame-crypto'
import { SERVER_URL, type SimulatedNetwork } from './simulated-network'
import { phoneAbilities } from './simulated-phone'
import type { VirtualTime } from './virtual-time'

export const VAULT_ROOT = 'users/u1/vault'

const TAKES_ROOM = ['write', 'append', 'copy']

/**
 * SimulatedUser skips files by the same pattern, so the two have to change together.
 */
const UNFINISHED = /\.sync-(upload-)?tmp$/

interface Life {
  /**
   * Set once and never back: a restart gets a new object, so work of the former app cannot come
   * alive again.
   */
  isOver: boolean
}

interface Surroundings {
  time: VirtualTime
  random: SeededRandom
  network: SimulatedNetwork
}

export interface DeviceTraits {
  /** Contents travel encrypted. */
  isPrivate?: boolean
  /** A phone sends by its system, a browser by itself. */
  isPhone?: boolean
  /** The longest time that a call of the disk takes: slow ones leave room for more to go wrong. */
  diskMs?: number
}

/** A device whose app can be killed at any step and started again; its disk outlives that. */
export class SimulatedDevice {
  readonly disk: DataFiles
  connectionType: ConnectionType = 'wifi'
  isDiskFull = false
  /** Sees every change of the disk just before it happens; what it throws happens instead. */
  beforeChange: (operation: string, ...paths: string[]) => Promise<void> = async () => undefined
  private readonly time: VirtualTime
  private readonly random: SeededRandom
  private readonly network: SimulatedNetwork
  private life: Life | undefined
  private app: SyncManager | undefined

  constructor(
    readonly name: string,
    { time, random, network }: Surroundings,
    private readonly traits: DeviceTraits = {},
  ) {
    this.time = time
    this.random = random
    this.network = network
    this.disk = createMemoryFiles(time.now)
  }

  /** The running app. */
  get sync(): SyncManager {
    if (!this.app) throw new Error(`${this.name} is off`)
    return this.app
  }

  get isRunning(): boolean {
    return this.app !== undefined
  }

  /**
   * Kill a running app first: a second start replaces the references but leaves the former life
   * going. Settings that a user changed fall back to the device's traits.
   */
  start(): void {
    this.life = { isOver: false }
    this.app = new SyncManager('prod', this.openHost(this.life))
    this.app.vaultFS.setRootDir(VAULT_ROOT)
    this.app.metadata.setAccount('u1')
    this.app.configure({ accessToken: 'token', webUrl: SERVER_URL, env: 'prod' })
    this.app.updateSettings({
      syncEnabled: true,
      privateSyncEnabled: this.traits.isPrivate === true,
    })
  }

  /**
   * Ending the life is what stops the old app; dropping the reference alone would leave its timers
   * and callbacks running. Requests already sent still reach the server.
   */
  kill(): void {
    if (this.life) this.life.isOver = true
    this.app = undefined
  }

  /** As if it had been there before the app was started. */
  async writeToDisk(path: string, text: string): Promise<void> {
    await this.disk.write(`${VAULT_ROOT}/${path}`, text)
  }

  /** The notes, by path. */
  async notes(): Promise<Map<string, string>> {
    const files = await this.filesIn('')
    return new Map([...files].filter(([path]) => !UNFINISHED.test(path)))
  }

  /** Where a sync is at work. */
  get placesInTransfer(): readonly string[] {
    return this.network.pathsInTransfer
  }

  /**
   * The folder is empty or ends in a slash: 'work/' and 'plans' give 'work/plans', then
   * 'work/plans/' for the next level. One that cannot be listed counts as empty.
   */
  private async filesIn(folder: string): Promise<Map<string, string>> {
    const files = new Map<string, string>()
    const entries = await this.disk.list(`${VAULT_ROOT}/${folder}`).catch(() => [])
    for (const { name, isDirectory } of entries) {
      const path = folder + name
      if (!isDirectory) files.set(path, await this.disk.readText(`${VAULT_ROOT}/${path}`))
      else for (const file of await this.filesIn(`${path}/`)) files.set(...file)
    }
    return files
  }

  private openHost(life: Life): SyncHost {
    const isHeard = () => !life.isOver
    const files = this.openFiles(life)
    const request: typeof fetch = (url, options) =>
      untilKilled(life, this.network.fetch(String(url), options))
    const crypto = nodeFrameCrypto(this.random.fill)
    const phone = this.traits.isPhone ? phoneAbilities(files, request) : null
    return {
      files,
      http: phone?.http ?? null,
      transfer: phone?.transfer ?? null,
      network: {
        state: async () => ({ connected: true, connectionType: this.connectionType }),
        // No change is ever announced, so a new connectionType shows only when the state is asked
        // for.
        onChange: () => () => undefined,
      },
      fetch: request,
      line: openSyncLine(phone?.http ? sendNatively(phone.http) : sendBy(request), crypto),
      openSocket: () => this.network.openSocket(isHeard) as unknown as WebSocket,
      crypto,
      now: this.time.now,
      schedule: (callback, delayMs) =>
        this.time.after(delayMs, () => {
          if (isHeard()) callback()
        }),
    }
  }

  private assertRoom(): void {
    if (this.isDiskFull) throw new Error('No space left on device')
  }

  /** Every call of the disk takes its time, so that anything can happen before it or after it. */
  private openFiles(life: Life): DataFiles {
    const { disk } = this
    const { writeOver = async () => null } = disk
    // A kill during the wait leaves the promise pending for good, so the work never begins; work
    // that has begun is not interrupted.
    const step = async <Result>(work: () => Promise<Result>): Promise<Result> => {
      await new Promise<void>((resolve) => {
        this.time.after(this.random.below(this.traits.diskMs ?? 1), () => {
          if (!life.isOver) resolve()
        })
      })
      return work()
    }
    const change = <Args extends [string, ...unknown[]]>(
      operation: 'write' | 'append' | 'removeFile' | 'removeFolder' | 'rename' | 'copy',
      work: (...args: Args) => Promise<void>,
    ) => {
      return (...args: Args) =>
        step(async () => {
          const texts = args.filter((arg) => typeof arg === 'string')
          // The second string of a write is its text, which may be longer than a name can be; a
          // rename has two paths, and both are checked.
          for (const path of operation === 'write' ? texts.slice(0, 1) : texts) assertNameFits(path)
          if (TAKES_ROOM.includes(operation)) this.assertRoom()
          // Comes after the checks, so that the user's ledger does not count a write that a long
          // name or a full disk refused. When it throws, the disk stays as it was.
          await this.beforeChange(operation, ...texts)
          await work(...args)
        })
    }
    // Whatever is not replaced below reaches the disk at once, without delay or checks.
    return {
      ...disk,
      list: (path) => step(() => disk.list(path)),
      stat: (path) => step(() => disk.stat(path)),
      read: (path) => step(() => disk.read(path)),
      readText: (path) => step(() => disk.readText(path)),
      readChunks: (path, size, onChunk) => step(() => disk.readChunks(path, size, onChunk)),
      write: change('write', disk.write),
      // Only a browser's database can do that in one step.
      writeOver: this.traits.isPhone
        ? undefined
        : (...args) =>
            step(async () => {
              this.assertRoom()
              return writeOver(...args)
            }),
      append: change('append', disk.append),
      removeFile: change('removeFile', disk.removeFile),
      removeFolder: change('removeFolder', disk.removeFolder),
      rename: change('rename', disk.rename),
      copy: change('copy', disk.copy),
    }
  }
}

/** As on a phone's disk. */
function assertNameFits(path: string): void {
  // The limit is in bytes for each part of the path: 84 letters of three bytes and '.md' make 255
  // and pass, but with '.sync-tmp' behind them they make 264 and fail.
  const isTooLong = path.split('/').some((name) => Buffer.byteLength(name) > 255)
  if (isTooLong) throw new Error(`File name too long: ${path}`)
}

/** What a killed app waits for never comes. */
function untilKilled<Result>(life: Life, work: Promise<Result>): Promise<Result> {
  // The life is looked at when the work settles, not when it starts. Both outcomes are handled, so
  // a failure after the kill stays silent instead of becoming an unhandled rejection.
  return new Promise((resolve, reject) => {
    work.then(
      (result) => !life.isOver && resolve(result),
      (error) => !life.isOver && reject(error),
    )
  })
}
