import { findSessionByAnyId } from '@/api/chat/cloud-session-identity'
import type { CloudAuth } from '@/api/http/client-headers'
import { type CloudButlerState, postEnsureCloudButler } from '@/api/orbels/cloud-butler'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import {
  type CreatedCloudOrbel,
  fetchAllCloudOrbels,
  fetchCloudOrbel,
  type NewCloudOrbel,
  postCloudOrbel,
  postCloudOrbelArchive,
  removeCloudOrbel,
} from '@/api/orbels/cloud-orbels'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { Account } from '../account/account'
import type { OrbelHomeChatMembers } from '../chat-actions/orbel-home-chats'
import type { ChatBook } from '../chats/chat-book'
import type { SessionDetail } from '../chats/session-records'
import type { Appearance } from '../settings/appearance'
import type { OrbelRoster } from './orbel-roster'

/** Every orbel has a home chat, which comes and goes with it, and bears its name. */
export interface OrbelLifecycleMembers {
  createCloudOrbel(input: NewCloudOrbel): Promise<CreatedCloudOrbel & { session: SessionDetail }>
  archiveCloudOrbel(orbelId: string): Promise<void>
  deleteCloudOrbel(orbelId: string): Promise<void>
  ensureCloudButler(options?: {
    locale?: string
  }): Promise<{ butler: CloudButlerState; session: SessionDetail }>
}

export function orbelLifecycleMembers(
  account: Pick<Account, 'epoch' | 'requireCloudAuth'>,
  chats: ChatBook,
  appearance: Pick<Appearance, 'locale'>,
  roster: Pick<OrbelRoster, 'add' | 'remove' | 'store' | 'takeButler'>,
  homes: Pick<OrbelHomeChatMembers, 'openCloudOrbelHome' | 'peekCloudOrbelHomeSync'>,
): OrbelLifecycleMembers {
  // Renamed on another device, the orbel may have its chat open on this one.
  roster.store.subscribe(() => {
    const { orbels, butler } = roster.store.get()
    for (const { name, homeSessionId } of butler ? [...orbels, butler.orbel] : orbels) {
      const home = homeSessionId && findSessionByAnyId(chats.all(), homeSessionId)
      if (home && home.title !== name) chats.change(home, { title: name })
    }
  })

  /** A home chat that cannot be loaded now is no reason to say that its orbel was not made. */
  async function openHome(
    homeSessionId: string,
    { id, name, modelSelection }: CloudOrbelRecord,
    epoch: number,
  ): Promise<SessionDetail> {
    if (epoch !== account.epoch) throw new Error('Another account has signed in.')
    const options = { title: name, orbelId: id, modelSelection }
    try {
      return await homes.openCloudOrbelHome(homeSessionId, options)
    } catch (error) {
      const home = homes.peekCloudOrbelHomeSync(homeSessionId, options)
      if (home) return home
      throw error
    }
  }

  /** Asked of the server, which may have made the orbel though its answer was lost. */
  let unanswered: { wish: string; epoch: number; knownIds: string[] } | null = null

  /** Whoever asks again for the very same orbel after a failure gets the one that is there already. */
  async function make(auth: CloudAuth, input: NewCloudOrbel): Promise<CreatedCloudOrbel> {
    const wish = JSON.stringify(input)
    const { epoch } = account
    if (unanswered?.wish === wish && unanswered.epoch === epoch) {
      const { knownIds } = unanswered
      const orbel = (await fetchAllCloudOrbels(auth)).find(
        ({ id, name, avatarId }) =>
          name === input.name && avatarId === input.avatarId && !knownIds.includes(id),
      )
      if (orbel) return { orbel, homeSessionId: orbel.homeSessionId }
    } else {
      unanswered = { wish, epoch, knownIds: roster.store.get().orbels.map(({ id }) => id) }
    }
    return postCloudOrbel(auth, input)
  }

  /** Has the server part with an orbel; gives its home chat, if this device has it. */
  async function partWith(
    orbelId: string,
    request: (auth: CloudAuth, orbelId: string) => Promise<{ homeSessionId: string | null }>,
  ): Promise<ChatSession | undefined> {
    const auth = account.requireCloudAuth()
    const epoch = account.epoch
    const orbel = await fetchCloudOrbel(auth, orbelId).catch(() => null)
    const parted = await request(auth, orbelId)
    if (epoch !== account.epoch) return undefined
    roster.remove(orbelId)
    const homeSessionId = parted.homeSessionId ?? orbel?.homeSessionId
    if (!homeSessionId) return undefined
    return findSessionByAnyId(chats.all(), homeSessionId)
  }

  return {
    async createCloudOrbel(input) {
      const auth = account.requireCloudAuth()
      const epoch = account.epoch
      const created = await make(auth, { ...input, locale: input.locale ?? 'zh' })
      unanswered = null
      if (epoch === account.epoch) roster.add(created.orbel)
      return { ...created, session: await openHome(created.homeSessionId, created.orbel, epoch) }
    },

    async archiveCloudOrbel(orbelId) {
      const home = await partWith(orbelId, postCloudOrbelArchive)
      if (home && !home.archivedAt) chats.change(home, { archivedAt: new Date().toISOString() })
    },

    async deleteCloudOrbel(orbelId) {
      const home = await partWith(orbelId, removeCloudOrbel)
      if (home) chats.remove(home.id)
    },

    async ensureCloudButler(options) {
      const auth = account.requireCloudAuth()
      const epoch = account.epoch
      const locale = appearance.locale()
      const butler = await postEnsureCloudButler(auth, { locale, ...options })
      if (epoch === account.epoch) roster.takeButler(butler)
      return { butler, session: await openHome(butler.homeSessionId, butler.orbel, epoch) }
    },
  }
}
