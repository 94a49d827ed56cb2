/*
 * Keeps the orbels and the butler as JSON in local storage, under a key for each user.
 */
import type { CloudButlerState } from '@/api/orbels/cloud-butler'
import type { CloudOrbelRecord } from '@/api/orbels/cloud-orbel-records'
import type { UserRecord } from '@/client/account/auth-records'
import { readLocalJson, writeLocal } from '@/foundation/state/local-store'
import { asPlainObject } from '@/foundation/values/json-values'
import type { KnownOrbels } from '../state/chat-orbel'

/**
 * An empty id counts as missing, like null: then the username is taken, and 'anon' without either.
 */
export const rosterCacheKey = (user: UserRecord | null): string =>
  `orbel-cloud-roster__${user?.id || user?.username || 'anon'}`

/** The orbels as they were when last loaded, so that they are there before the network answers. */
export function readRosterCache(key: string): KnownOrbels | null {
  // Null means that there is no usable entry, unlike an empty list of orbels, which is a valid
  // one. A missing butler reads as null.
  const entry = asPlainObject(readLocalJson(key))
  if (!Array.isArray(entry?.orbels)) return null
  return {
    orbels: entry.orbels as CloudOrbelRecord[],
    butler: (entry.butler ?? null) as CloudButlerState | null,
  }
}

export function writeRosterCache(key: string, { butler, orbels }: KnownOrbels): void {
  writeLocal(key, JSON.stringify({ butler, orbels, updatedAt: new Date().toISOString() }))
}
