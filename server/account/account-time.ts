import { localTimeZone, zonedIsoTime } from '@/foundation/time/zoned-time'
import type { Account } from './accounts'

type Place = Pick<Account, 'timezone'>

/** Where the user was last seen, or else where this server is. */
export const zoneOf = ({ timezone }: Place): string => timezone ?? localTimeZone()

/** What the user's clocks show, for example 2026-10-06T10:04:09. */
export const localTime = (account: Place, instant = new Date()): string =>
  zonedIsoTime(instant, zoneOf(account)).local

export const dayOf = (account: Place, instant?: Date): string =>
  localTime(account, instant).slice(0, 10)
