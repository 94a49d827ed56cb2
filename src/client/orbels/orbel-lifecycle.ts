import { findSessionByAnyId } from '@/api/chat/cloud-session-identity'
import type { CloudAuth } from '@/api/http/client-headers'
import { type CloudButlerState, postEnsureCloudButler } from '@/api/orbels/cloud-butler'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import {
  type CreatedCloudOrbel,
  fetchCloudOrbel,
  type NewCloudOrbel,
  postCloudOrbel,
  postCloudOrbelArchive,
  removeCloudOrbel,
} from '@/api/orbels/cloud-orbels'
import type { ChatSession } from '@/foundation/records/chat-records'
import type { MobileClient } from '../mobile-client'
import type { SessionDetail } from '../sessions/session-records'

/** Every orbel has a home chat, which comes and goes with it. */
export interface OrbelLifecycleMembers {
  createCloudOrbel(input: NewCloudOrbel): Promise<CreatedCloudOrbel & { session: SessionDetail }>
  archiveCloudOrbel(orbelId: string): Promise<void>
  deleteCloudOrbel(orbelId: string): Promise<void>
  ensureCloudButler(options?: {
    locale?: string
  }): Promise<{ butler: CloudButlerState; session: SessionDetail }>
}

export function orbelLifecycleMembers(
  client: Pick<
    MobileClient,
    | 'accountEpoch'
    | 'openCloudOrbelHome'
    | 'peekCloudOrbelHomeSync'
    | '_cloudLocale'
    | '_persistSessions'
    | '_removeLocalCloudSession'
    | '_requireCloudAuth'
    | '_sessions'
  >,
): OrbelLifecycleMembers {
  /** A home chat that cannot be loaded now is no reason to say that its orbel was not made. */
  async function openHome(
    homeSessionId: string,
    { id, name, modelSelection }: CloudOrbelRecord,
    epoch: number,
  ): Promise<SessionDetail> {
    if (epoch !== client.accountEpoch) throw new Error('Another account has signed in.')
    const options = { title: name, orbelId: id, modelSelection }
    try {
      return await client.openCloudOrbelHome(homeSessionId, options)
    } catch (error) {
      const home = client.peekCloudOrbelHomeSync(homeSessionId, options)
      if (home) return home
      throw error
    }
  }

  /** Has the server part with an orbel; gives its home chat, if this device has it. */
  async function partWith(
    orbelId: string,
    request: (auth: CloudAuth, orbelId: string) => Promise<{ homeSessionId: string | null }>,
  ): Promise<ChatSession | undefined> {
    const auth = client._requireCloudAuth()
    const epoch = client.accountEpoch
    const orbel = await fetchCloudOrbel(auth, orbelId).catch(() => null)
    const parted = await request(auth, orbelId)
    const homeSessionId = parted.homeSessionId ?? orbel?.homeSessionId
    if (!homeSessionId || epoch !== client.accountEpoch) return undefined
    return findSessionByAnyId(client._sessions.values(), homeSessionId)
  }

  return {
    async createCloudOrbel(input) {
      const auth = client._requireCloudAuth()
      const epoch = client.accountEpoch
      const created = await postCloudOrbel(auth, { ...input, locale: input.locale ?? 'zh' })
      return { ...created, session: await openHome(created.homeSessionId, created.orbel, epoch) }
    },

    async archiveCloudOrbel(orbelId) {
      const home = await partWith(orbelId, postCloudOrbelArchive)
      if (!home || home.archivedAt) return
      home.archivedAt = new Date().toISOString()
      client._persistSessions()
    },

    async deleteCloudOrbel(orbelId) {
      const home = await partWith(orbelId, removeCloudOrbel)
      if (home) client._removeLocalCloudSession(home.id, { notify: false })
    },

    async ensureCloudButler(options) {
      const auth = client._requireCloudAuth()
      const epoch = client.accountEpoch
      const locale = client._cloudLocale()
      const butler = await postEnsureCloudButler(auth, { locale, ...options })
      return { butler, session: await openHome(butler.homeSessionId, butler.orbel, epoch) }
    },
  }
}
