import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import type { SessionDetail } from '@/client/chats/session-records'
import type { KnownOrbels } from '@/client/orbels/orbel-roster'
import { nonEmptyTrimmed } from '@/foundation/values/json-values'

const orbelsOf = ({ orbels, butler }: KnownOrbels): CloudOrbelRecord[] =>
  butler ? [{ ...butler.orbel, homeSessionId: butler.homeSessionId }, ...orbels] : orbels

/** Whose chat a cloud chat is; none for plain ones. */
export function orbelIdOfChat(
  chat: Pick<SessionDetail, 'cloudChat' | 'orbelId' | 'serverSessionId'> | null | undefined,
  known: KnownOrbels,
): string | null {
  if (!chat?.cloudChat) return null
  const { orbelId, serverSessionId } = chat
  const atHome = orbelsOf(known).find(({ homeSessionId }) => homeSessionId === serverSessionId)
  return nonEmptyTrimmed(orbelId) ?? atHome?.id ?? null
}

/** Whose chat it is alone: none for the chats of clones and groups. */
export function ownOrbelId(chat: SessionDetail | null, known: KnownOrbels): string | null {
  const isShared = chat?.orbelRole === 'clone' || chat?.orbelRole === 'group' || chat?.groupHub
  return isShared ? null : orbelIdOfChat(chat, known)
}

export function knownOrbel(
  { orbels, butler }: KnownOrbels,
  orbelId: string | null | undefined,
): CloudOrbelRecord | undefined {
  return [butler?.orbel, ...orbels].find((orbel) => orbel?.id === orbelId)
}

/** Who speaks in a cloud chat: the butler, where no other orbel is known. */
export function displayOrbel(
  chat: SessionDetail | null,
  known: KnownOrbels,
): CloudOrbelRecord | undefined {
  const own = knownOrbel(known, orbelIdOfChat(chat, known))
  return own ?? (chat?.cloudChat && !chat.groupHub ? known.butler?.orbel : undefined)
}
