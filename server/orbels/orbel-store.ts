import { randomUUID } from 'node:crypto'
import {
  CLOUD_BUTLER_BUILTIN_KEY,
  type CloudOrbelRecord,
  normalizeCloudOrbelRecord,
} from '@/api/orbels/cloud-orbel-records'
import type { JsonObject } from '@/foundation/values/json-values'
import type { Account } from '../account/accounts'
import type { Chat } from '../chats/record'
import { ApiError } from '../core/api-error'
import type { ServerCore } from '../core/server-core'
import type { StateRecord } from '../core/state/state-folder'
import { isAvatarId, MAX_ORBELS } from './catalog'
import { orbelFolder } from './orbel-records'

export interface StoredOrbel extends Omit<CloudOrbelRecord, 'display'> {
  /** Tells the orbel who it is. */
  soul: string
}

/** What the user may change; of the butler the server keeps name, looks and skills. */
const CHANGEABLE = [
  'dreamingEnabled',
  'dreamingWindowStart',
  'dreamingWindowEnd',
  'timersEnabled',
  'peerSharingMode',
  'contributeShared',
]
const CHANGEABLE_OF_OWN = ['name', 'avatarId', 'skillIds', 'styleTraits']

const BUTLER = {
  name: 'Orbel',
  kind: 'butler',
  builtinKey: CLOUD_BUTLER_BUILTIN_KEY,
  avatarId: 'butler',
  timersEnabled: true,
}

const isButler = ({ kind }: StoredOrbel) => kind === 'butler'

/** The orbels of each account, every one with a home chat. */
export class OrbelStore {
  constructor(private readonly core: Pick<ServerCore, 'state' | 'chats' | 'media'>) {}

  all(account: Account): StoredOrbel[] {
    const orbels = this.recordOf(account.id).value
    for (const orbel of orbels) this.ensureHome(account, orbel)
    return orbels
  }

  /** Without those in the archive, which rest. */
  active(account: Account): StoredOrbel[] {
    return this.all(account).filter(({ status }) => status === 'active')
  }

  /** Whose chat it is. */
  of({ accountId, orbelId }: Pick<Chat, 'accountId' | 'orbelId'>): StoredOrbel | undefined {
    return this.recordOf(accountId).value.find(({ id }) => id === orbelId)
  }

  /** Who remembers and reminds for a chat: its orbel, or else the butler. */
  keeperOf(chat: Pick<Chat, 'accountId' | 'orbelId'>): StoredOrbel | undefined {
    return this.of(chat) ?? this.recordOf(chat.accountId).value.find(isButler)
  }

  get(account: Account, id: string): StoredOrbel {
    const orbel = this.all(account).find((known) => known.id === id)
    if (orbel) return orbel
    throw new ApiError(404, 'There is no such Orbel', 'ORBEL_NOT_FOUND')
  }

  /** An orbel that belongs to the user altogether; the butler is the server's. */
  getOwn(account: Account, id: string): StoredOrbel {
    const orbel = this.get(account, id)
    if (orbel.kind === 'user') return orbel
    throw new ApiError(403, 'The butler stays as it is', 'BUTLER_FIXED')
  }

  butlerOf(account: Account): StoredOrbel | undefined {
    return this.all(account).find(isButler)
  }

  createButler(account: Account): StoredOrbel {
    return this.create(account, '', BUTLER)
  }

  create(account: Account, soul: string, fields: JsonObject): StoredOrbel {
    const own = this.active(account).filter(({ kind }) => kind === 'user')
    if (fields.kind !== 'butler' && own.length >= MAX_ORBELS) {
      throw new ApiError(409, `You can have ${MAX_ORBELS} Orbels`, 'ORBEL_LIMIT')
    }
    const id = randomUUID()
    const orbel: StoredOrbel = { ...checked({ ...fields, id, homeSessionId: 'new' }), soul }
    orbel.homeSessionId = this.createHome(account, orbel).id
    const record = this.recordOf(account.id)
    record.value.push(orbel)
    record.save()
    return orbel
  }

  change(account: Account, orbel: StoredOrbel, patch: JsonObject): void {
    const changeable = orbel.kind === 'butler' ? CHANGEABLE : [...CHANGEABLE, ...CHANGEABLE_OF_OWN]
    const changes = Object.entries(patch).filter(([member]) => changeable.includes(member))
    Object.assign(orbel, checked({ ...orbel, ...Object.fromEntries(changes) }))
    const home = this.homeOf(orbel, account)
    if (home && home.title !== orbel.name) {
      home.title = orbel.name
      this.core.chats.save(home)
    }
    this.touch(account, orbel)
  }

  touch(account: Account, orbel: StoredOrbel): void {
    orbel.updatedAt = new Date().toISOString()
    this.recordOf(account.id).save()
  }

  archive(account: Account, orbel: StoredOrbel): void {
    orbel.status = 'archived'
    this.touch(account, orbel)
    const home = this.homeOf(orbel, account)
    if (!home) return
    home.status = 'archived'
    this.core.chats.save(home)
  }

  /** Deletes the orbel with its picture and its home chat; tells what went. */
  remove(account: Account, orbel: StoredOrbel) {
    const record = this.recordOf(account.id)
    record.value.splice(record.value.indexOf(orbel), 1)
    record.save()
    this.core.state.remove(orbelFolder(account.id, orbel.id))
    if (orbel.avatar?.ref) this.core.media.remove(account.id, orbel.avatar.ref)
    const home = this.homeOf(orbel, account)
    if (home) this.core.chats.remove(home)
    return {
      sessionsDeleted: home ? 1 : 0,
      imagesDeleted: home?.messages.flatMap((message) => message.images ?? []).length ?? 0,
      artifactsDeleted: home?.files.length ?? 0,
    }
  }

  private homeOf({ homeSessionId }: StoredOrbel, account: Account): Chat | undefined {
    return this.core.chats.all(account.id).find((chat) => chat.id === homeSessionId)
  }

  /** The user may have deleted the home chat; the orbel then begins a new one. */
  private ensureHome(account: Account, orbel: StoredOrbel): void {
    if (orbel.status === 'archived' || this.homeOf(orbel, account)) return
    orbel.homeSessionId = this.createHome(account, orbel).id
    this.recordOf(account.id).save()
  }

  private createHome(account: Account, { id, name, modelSelection }: StoredOrbel): Chat {
    return this.core.chats.create(account.id, { title: name, orbelId: id, modelSelection })
  }

  private recordOf(accountId: string): StateRecord<StoredOrbel[]> {
    return this.core.state.record<StoredOrbel[]>(`${accountId}/orbels`, () => [])
  }
}

function checked(fields: JsonObject): Omit<StoredOrbel, 'soul'> {
  const orbel = normalizeCloudOrbelRecord(fields)
  if (typeof orbel === 'string') throw new ApiError(400, `This is no Orbel: ${orbel}`)
  if (orbel.kind !== 'butler' && !isAvatarId(orbel.avatarId)) {
    throw new ApiError(400, `INVALID_AVATAR_ID: ${orbel.avatarId}`, 'INVALID_AVATAR_ID')
  }
  const { display: _, ...record } = orbel
  return record
}

/** An orbel as the app reads it. */
export function orbelAnswer({ soul: _, ...orbel }: StoredOrbel): CloudOrbelRecord {
  const { avatar, avatarId } = orbel
  const ref = avatar?.ref ?? null
  return { ...orbel, display: { mode: ref ? 'custom' : 'builtin', avatarId, ref } }
}
