import type { SeededRandom } from '@/foundation/values/seeded-random'
import { canonicalPathFromConflictPath, isSyncConflictPath } from '@/vault/cycle/rules/path-rules'
import {
  joinVaultPath,
  movedVaultPath,
  vaultBasename,
  vaultDirname,
} from '@/vault/files/vault-paths'
import { DEFAULT_VAULT_ID } from '@/vault/wire/messages'
import { type SimulatedDevice, VAULT_ROOT } from './simulated-device'
import { NEWS_FOLDER } from './simulated-network'
import type { VirtualTime } from './virtual-time'
import type { WordLedger } from './word-ledger'

const ACTIONS = [
  'create',
  'append',
  'replace',
  'rename',
  'renameFolder',
  'move',
  'remove',
  'undo',
  'promote',
  'changeSettings',
] as const
type Action = (typeof ACTIONS)[number]

export interface Habits {
  /** How often a user does each thing, in relation to the others. */
  actions: Record<Action, number>
  /** Where notes may lie: the fewer places, the more people get in each other's way. */
  paths: string[]
  /** Changes to conflict copies stay on their device: the others then keep what they have. */
  editsConflictCopies: boolean
  /** The longest time between two actions, and to write one text. */
  paceMs: number
}

/** Works on the notes of one device, through the calls that the app's screens make. */
export class SimulatedUser {
  /** Notes that the user is about to write or delete, with the text that is known of them. */
  private readonly replacing = new Map<string, string>()
  private readonly removing = new Set<string>()
  /** Texts that were replaced or deleted here, the latest last. */
  private readonly past: { path: string; text: string }[] = []

  constructor(
    private readonly device: SimulatedDevice,
    private readonly ledger: WordLedger,
    private readonly habits: Habits,
    private actionsLeft: number,
    private readonly time: VirtualTime,
    private readonly random: SeededRandom,
  ) {
    device.beforeChange = (operation, path, other) => this.witness(operation, path, other)
  }

  get isDone(): boolean {
    return this.actionsLeft === 0
  }

  /** Goes on until nothing is left to do or the app is killed. */
  async work(): Promise<void> {
    while (!this.isDone) {
      await this.pause()
      this.replacing.clear()
      this.removing.clear()
      // Some actions fail because the sync was there first; people then try something else.
      await this[this.choose()]().catch(() => undefined)
      this.actionsLeft -= 1
    }
  }

  private choose(): Action {
    const { actions } = this.habits
    const total = ACTIONS.reduce((sum, action) => sum + actions[action], 0)
    let left = this.random.next() * total
    for (const action of ACTIONS) {
      left -= actions[action]
      if (left < 0) return action
    }
    return 'append'
  }

  async create(): Promise<void> {
    const path = this.inventPath()
    const text = this.random.chance(0.1) ? '' : this.ledger.newWord()
    await this.device.sync.vaultFS.writeFileText(path, text)
    this.device.sync.triggerSync()
  }

  append(): Promise<void> {
    return this.edit((text) => `${text} ${this.ledger.newWord()}`.trim())
  }

  replace(): Promise<void> {
    return this.edit(() => this.ledger.newWord())
  }

  /** Types for a while, as an open editor does, and saves at the end. */
  private async edit(change: (text: string) => string): Promise<void> {
    const { sync } = this.device
    const note = await this.pickNote((path) => this.mayWrite(path))
    const text = change(note.text)
    this.past.push(note)
    const release = this.openEditor(note.path)
    await this.pause()
    this.replacing.set(note.path, note.text)
    await sync.vaultFS.writeFileText(note.path, text).finally(release)
    sync.triggerSync()
  }

  /** Brings back the last text, or the last note, that was given up. */
  async undo(): Promise<void> {
    const { sync } = this.device
    const last = this.past.pop()
    if (!last || !this.mayWrite(last.path)) return
    const release = this.openEditor(last.path)
    const current = (await this.device.notes()).get(last.path)
    if (current !== undefined) this.replacing.set(last.path, current)
    await sync.vaultFS.writeFileText(last.path, last.text).finally(release)
    sync.triggerSync()
  }

  /** Keeps the sync off a note until the returned function is called. */
  private openEditor(path: string): () => void {
    const editor = { save: async () => undefined, drop: () => undefined }
    return this.device.sync.vaultFS.unsavedTexts.hold(path, editor)
  }

  async rename(): Promise<void> {
    const { sync } = this.device
    const [{ path }, target] = [await this.pickNote(), this.inventPath()]
    await sync.vaultFS.rename(path, target)
    sync.noteLocalPathRenamed(path, target)
    sync.syncNowAfterLocalDelete()
  }

  async renameFolder(): Promise<void> {
    const { sync } = this.device
    const paths = [...(await this.device.notes()).keys()]
    const folder = this.random.pick(paths.filter((path) => path.includes('/')))?.split('/')[0]
    const target = `${this.random.pick(['home', 'work', 'else'])}`
    if (!folder) return
    await sync.vaultFS.rename(folder, target)
    for (const path of paths) {
      const newPath = movedVaultPath(path, folder, target)
      if (newPath) sync.noteLocalPathRenamed(path, newPath)
    }
    sync.syncNowAfterLocalDelete()
  }

  /** A note keeps its name in another folder. */
  async move(): Promise<void> {
    const { sync } = this.device
    const [{ path }, place] = [await this.pickNote(), this.inventPath()]
    const target = joinVaultPath(vaultDirname(place), vaultBasename(path))
    await sync.vaultFS.rename(path, target)
    sync.noteLocalPathRenamed(path, target)
    await sync.vaultFS.removeEmptyParentDirs(path)
    sync.triggerSync()
  }

  async remove(): Promise<void> {
    const { sync } = this.device
    const { path, text } = await this.pickNote()
    this.past.push({ path, text })
    this.removing.add(path)
    await sync.vaultFS.deleteFile(path)
    sync.noteLocalPathRemoved(path, false)
    sync.syncNowAfterLocalDelete()
  }

  /** Puts a conflict copy in the place of its note. */
  async promote(): Promise<void> {
    const { sync } = this.device
    const { path } = await this.pickNote(isSyncConflictPath)
    const canonical = canonicalPathFromConflictPath(path)
    if (!canonical) return
    const versionId = sync.metadata.getFileState(DEFAULT_VAULT_ID, canonical)?.versionId
    if ((await this.device.notes()).has(canonical)) {
      this.removing.add(canonical)
      await sync.vaultFS.deleteFile(canonical)
      sync.metadata.removeFileState(DEFAULT_VAULT_ID, canonical)
    }
    await sync.vaultFS.rename(path, canonical)
    sync.noteLocalPathRenamed(path, canonical)
    sync.markReplaceCanonical(canonical, versionId)
    sync.syncNowAfterLocalDelete()
  }

  /** Turns the sync off for a while, and on again with or without encrypted contents. */
  async changeSettings(): Promise<void> {
    const { sync } = this.device
    const privateSyncEnabled = this.random.chance(0.5)
    if (this.random.chance(0.5)) {
      sync.updateSettings({ syncEnabled: false, privateSyncEnabled })
      await this.pause()
    }
    sync.updateSettings({ syncEnabled: true, privateSyncEnabled })
  }

  private mayWrite(path: string): boolean {
    return this.habits.editsConflictCopies || !isSyncConflictPath(path)
  }

  private inventPath(): string {
    const inTheWay = this.placeInTheWay()
    const isFree = inTheWay && !inTheWay.startsWith(NEWS_FOLDER)
    if (isFree && this.mayWrite(inTheWay)) return inTheWay
    return this.random.pick(this.habits.paths) ?? 'note.md'
  }

  private async pickNote(isWanted: (path: string) => boolean = () => true) {
    const notes = [...(await this.device.notes())].filter(([path]) => isWanted(path))
    const inTheWay = this.placeInTheWay()
    const [path, text] = notes.find(([path]) => path === inTheWay) ?? this.random.pick(notes) ?? []
    if (path === undefined || text === undefined) throw new Error('There is no such note')
    return { path, text }
  }

  /** What can go wrong does so where the sync is at work at this moment. */
  private placeInTheWay(): string | undefined {
    return this.random.chance(0.5) ? this.random.pick(this.device.placesInTransfer) : undefined
  }

  /** Never ends when the app is killed: whatever the user was about to do does not happen. */
  private pause(): Promise<void> {
    const { device } = this
    const app = device.sync
    return new Promise((resolve) => {
      this.time.after(this.random.below(this.habits.paceMs), () => {
        if (device.isRunning && device.sync === app) resolve()
      })
    })
  }

  /** Sees what really reaches the disk. New notes and moved ones take free places only. */
  private async witness(operation: string, dataPath: string, other = ''): Promise<void> {
    const { disk, name } = this.device
    const path = dataPath.slice(VAULT_ROOT.length + 1)
    if (!dataPath.startsWith(`${VAULT_ROOT}/`) || isTemporary(path)) return
    if (operation === 'removeFile' && this.removing.delete(path)) {
      this.ledger.recordGivenUp(name, await disk.readText(dataPath))
    }
    if (operation === 'rename') await this.assertFree(other)
    if (operation === 'write') {
      const known = this.replacing.get(path)
      this.replacing.delete(path)
      if (known === undefined) await this.assertFree(dataPath)
      this.ledger.recordWritten(name, other)
      this.ledger.recordGivenUp(name, known ?? '', other)
    }
  }

  private async assertFree(dataPath: string): Promise<void> {
    const entry = await this.device.disk.stat(dataPath).catch(() => undefined)
    if (entry) throw new Error(`Taken: ${dataPath}`)
  }
}

const isTemporary = (path: string) => /\.sync-(upload-)?tmp$/.test(path)
