import { readLocal, removeLocal } from '@/foundation/state/local-store'
import {
  asList,
  asText,
  isRecord,
  type JsonObject,
  parseJson,
} from '@/foundation/values/json-values'
import type { DataFiles } from '@/platform/files/files'
import { getHost } from '@/platform/host'
import { legacySessionsKey, sessionsFilePath } from './accounts/account-storage-layout'
import { readDataTextFile, writeDataTextParts } from './files/data-text-files'
import { WritePace } from './write-pace'

/** Where builds that knew only one account kept the chats. */
const DEVICE_SESSIONS_KEY = 'orbel_sessions'

interface SessionList {
  isEmpty: boolean
  /** One JSON list, made while it is written. */
  text: Iterable<string>
}

interface WaitingWrite {
  generation: number
  currentList: () => SessionList
  mayBeEmpty: boolean
  /** The size of the written file; null when an empty list was refused. */
  written: Promise<number | null>
}

/**
 * The chats of the current profile, all in one file. Each write replaces the whole list, so an
 * empty one replaces stored chats only when the caller says that the user deleted the last of them.
 */
export class SessionPersistence {
  private profileId = 'anonymous'
  /** Raised by every change of profile; work begun before it is dropped. */
  private generation = 0
  private ready: Promise<void> = Promise.resolve()
  /** The chats as text, from loading until the client has read them. */
  private hydratedPayload: string | null = null
  private holdsSessions = false
  /** The file holds something that is no list of chats, and is not to be written over. */
  private isUnreadable = false
  private lastWrite: Promise<unknown> = Promise.resolve()
  private waiting: WaitingWrite | null = null
  private readonly pace = new WritePace()

  constructor(private readonly files: DataFiles = getHost().files) {}

  /** Ends when the profile's chats are loaded. */
  setProfile(profileId: string | null): Promise<void> {
    this.profileId = profileId || 'anonymous'
    this.ready = this.hydrate()
    return this.ready
  }

  async loadSessionsJson(): Promise<string | null> {
    await this.ready
    return this.hydratedPayload ?? readDataTextFile(this.filePath, this.files)
  }

  /** The client has read the list, which can be large. */
  releaseHydratedPayload(): void {
    this.hydratedPayload = null
  }

  /**
   * Writes the whole list as it is when its turn comes, so calls made until then share one write.
   * After a change of profile nothing asked for before it is written any more.
   */
  persistSessionsJson(
    currentList: () => SessionList,
    { mayBeEmpty = false } = {},
  ): Promise<number | null> {
    if (this.waiting?.generation === this.generation) {
      this.waiting.currentList = currentList
      this.waiting.mayBeEmpty ||= mayBeEmpty
      return this.waiting.written
    }
    const write: WaitingWrite = {
      generation: this.generation,
      currentList,
      mayBeEmpty,
      written: this.lastWrite
        .catch(() => undefined)
        .then(() => this.pace.write(() => this.write(write))),
    }
    this.waiting = write
    this.lastWrite = write.written
    return write.written
  }

  /** Ends when everything asked for so far is in the file, or has failed to get there. */
  whenWritten(): Promise<void> {
    return this.pace.hurry(this.lastWrite)
  }

  private async write(write: WaitingWrite): Promise<number | null> {
    if (this.waiting === write) this.waiting = null
    const isStale = () => write.generation !== this.generation
    if (isStale()) return null
    await this.ready
    const { isEmpty, text } = write.currentList()
    const isRefused = isEmpty && !write.mayBeEmpty && (await this.refusesEmptyList())
    if (isRefused || isStale()) return null
    if (!isEmpty) this.files.keep?.()
    const size = await this.replaceFile(this.filePath, text)
    if (isStale()) return size
    this.hydratedPayload = null
    this.holdsSessions = !isEmpty
    return size
  }

  /** A list that was never loaded looks like one without chats. */
  private async refusesEmptyList(): Promise<boolean> {
    const path = this.filePath
    if (this.holdsSessions) {
      console.warn('[sessions:migrate] refuse empty persist over hydrated sessions', { path })
      return true
    }
    if (parseSessions(await readDataTextFile(path, this.files))?.length) {
      console.warn('[sessions:migrate] refuse empty persist over non-empty file', { path })
      return true
    }
    const key = this.legacyKeys().find((legacyKey) => parseSessions(readLocal(legacyKey))?.length)
    if (!key) return false
    console.warn(
      '[sessions:migrate] refuse empty persist while legacy localStorage still has sessions',
      { key },
    )
    return true
  }

  private async replaceFile(path: string, text: Iterable<string>): Promise<number> {
    const { generation } = this
    if (this.isUnreadable) {
      await this.files.rename(path, await this.freePath(`${path}.bad`))
      if (generation === this.generation) this.isUnreadable = false
    }
    return writeDataTextParts(path, text, this.files)
  }

  /** An earlier file may still be wanted. */
  private async freePath(path: string): Promise<string> {
    const isTaken = (candidate: string) =>
      this.files.stat(candidate).then(
        () => true,
        () => false,
      )
    for (let number = 1; ; number += 1) {
      const candidate = number === 1 ? path : `${path}-${number}`
      if (!(await isTaken(candidate))) return candidate
    }
  }

  private get filePath(): string {
    return sessionsFilePath(this.profileId)
  }

  private legacyKeys(): string[] {
    return [legacySessionsKey(this.profileId), DEVICE_SESSIONS_KEY]
  }

  /** Loads the file, together with what earlier builds left in local storage. */
  private async hydrate(): Promise<void> {
    this.generation += 1
    const { generation, filePath: path } = this
    this.hydratedPayload = null
    this.holdsSessions = false
    this.isUnreadable = false
    try {
      // A write under way may be of the same file.
      await this.whenWritten()
      const stored = await readDataTextFile(path, this.files)
      const isThere = stored !== null || (await this.sizeOf(path)) > 0
      if (generation !== this.generation) return

      const inFile = parseSessions(stored)
      this.isUnreadable = isThere && !inFile
      const legacy = this.legacyKeys().map((key) => ({ key, text: readLocal(key) }))
      const merged = mergeSessionLists([inFile, ...legacy.map(({ text }) => parseSessions(text))])
      const isNews = legacy.some(({ text }) => text) || merged.length !== (inFile?.length ?? 0)
      const payload = merged.length && isNews ? JSON.stringify(merged) : stored
      if (payload !== null && payload !== stored) await this.replaceFile(path, [payload])
      if (generation !== this.generation) return

      for (const { key, text } of legacy) if (merged.length || text === '[]') removeLocal(key)
      this.hydratedPayload = payload
      this.holdsSessions = merged.length > 0
      console.debug('[sessions:migrate] hydrate ok', { path, sessions: merged.length })
    } catch (error) {
      if (generation !== this.generation) return
      console.warn('[sessions:migrate] hydrate failed', { path, error })
    }
  }

  private async sizeOf(path: string): Promise<number> {
    return this.files.stat(path).then(
      (file) => file.size,
      () => 0,
    )
  }
}

/** Null for a text that is no list. */
function parseSessions(text: string | null): unknown[] | null {
  const sessions = parseJson(text ?? '')
  return Array.isArray(sessions) ? sessions : null
}

/**
 * One list out of several copies of a profile's chats. Of the copies of one chat the one with more
 * messages wins, then the one changed later, then the one met first.
 */
function mergeSessionLists(lists: (unknown[] | null)[]): JsonObject[] {
  const merged = new Map<string, JsonObject>()
  for (const session of lists.flatMap((list) => list ?? [])) {
    if (!isRecord(session) || typeof session.id !== 'string' || !session.id) continue
    const known = merged.get(session.id)
    if (!known || isFuller(session, known)) merged.set(session.id, session)
  }
  return [...merged.values()]
}

function isFuller(session: JsonObject, known: JsonObject): boolean {
  const more = asList(session.messages).length - asList(known.messages).length
  return more === 0 ? changedAt(session) > changedAt(known) : more > 0
}

function changedAt(session: JsonObject): number {
  return Date.parse(asText(session.updatedAt) ?? '') || 0
}
