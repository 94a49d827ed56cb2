import {
  asBoolean,
  asList,
  asPlainObject,
  asText,
  finiteNumber,
  type JsonObject,
  nonEmptyTrimmed,
  oneOf,
} from '@/foundation/values/json-values'
import type { CloudAuth } from '../http/client-headers'
import { CloudOrbelApiError, orbelsPath, requestOrbels } from './cloud-orbel-request'

export interface TimerSchedule {
  type: 'once' | 'daily' | 'weekly' | 'monthly' | 'interval'
  /** The time of a single run. */
  runAt?: string
  /** Such as "08:30". */
  timeOfDay?: string
  everyMinutes?: number
  /** 0 is Sunday, 6 is Saturday. */
  dayOfWeek?: number
  dayOfMonth?: number
}

/** A prompt that the server runs on a schedule in the home chat of its orbel. */
export interface TimerRecord {
  id: string
  name: string
  prompt: string
  schedule: TimerSchedule
  enabled: boolean
  createdAt: string
  updatedAt: string
  lastRunAt?: string
  nextRunAt?: string
  timezone?: string
}

export interface TimerListEntry extends TimerRecord {
  orbel: {
    id: string
    name: string
    avatarId?: string
    homeSessionId: string
    /** False: the orbel runs none of its timers. */
    timersEnabled: boolean
  }
}

/** The timers of all orbels of the account. */
export async function fetchCloudTimers(auth: CloudAuth): Promise<TimerListEntry[]> {
  const answer = await requestOrbels(auth, 'GET', '/api/client/timers')
  return asList(answer.timers).flatMap((value) => {
    const row = asPlainObject(value)
    const timer = normalizeTimerRecord(row)
    const orbel = readOwner(asPlainObject(row?.orbel))
    return timer && orbel ? [{ ...timer, orbel }] : []
  })
}

const timerPath = (orbelId: string, timerId: string) =>
  orbelsPath(orbelId, `/timers/${encodeURIComponent(timerId)}`)

export async function patchCloudTimer(
  auth: CloudAuth,
  orbelId: string,
  timerId: string,
  enabled: boolean,
): Promise<TimerRecord> {
  const answer = await requestOrbels(auth, 'PATCH', timerPath(orbelId, timerId), { enabled })
  const timer = normalizeTimerRecord(asPlainObject(answer.timer))
  if (timer) return timer
  throw new CloudOrbelApiError('Invalid timer response.', 200)
}

export async function removeCloudTimer(
  auth: CloudAuth,
  orbelId: string,
  timerId: string,
): Promise<{ cancelled: boolean }> {
  const answer = await requestOrbels(auth, 'DELETE', timerPath(orbelId, timerId))
  return { cancelled: answer.cancelled !== false }
}

/** It has run and won't run again. */
export function isFinishedOnceTimer(timer: TimerRecord): boolean {
  return timer.schedule.type === 'once' && !timer.enabled && Boolean(timer.lastRunAt)
}

function normalizeTimerRecord(timer: JsonObject | undefined): TimerRecord | null {
  const id = nonEmptyTrimmed(timer?.id)
  const schedule = normalizeTimerSchedule(asPlainObject(timer?.schedule))
  const enabled = asBoolean(timer?.enabled)
  if (!timer || !id || !schedule || enabled === undefined) return null
  return {
    id,
    name: nonEmptyTrimmed(timer.name) ?? id,
    prompt: asText(timer.prompt) ?? '',
    schedule,
    enabled,
    createdAt: asText(timer.createdAt) ?? '',
    updatedAt: asText(timer.updatedAt) ?? '',
    lastRunAt: nonEmptyTrimmed(timer.lastRunAt),
    nextRunAt: nonEmptyTrimmed(timer.nextRunAt),
    timezone: nonEmptyTrimmed(timer.timezone),
  }
}

function normalizeTimerSchedule(schedule: JsonObject | undefined): TimerSchedule | null {
  const type = oneOf(schedule?.type, ['once', 'daily', 'weekly', 'monthly', 'interval'])
  if (!schedule || !type) return null
  return {
    type,
    runAt: nonEmptyTrimmed(schedule.runAt),
    timeOfDay: nonEmptyTrimmed(schedule.timeOfDay),
    everyMinutes: finiteNumber(schedule.everyMinutes),
    dayOfWeek: finiteNumber(schedule.dayOfWeek),
    dayOfMonth: finiteNumber(schedule.dayOfMonth),
  }
}

function readOwner(orbel: JsonObject | undefined): TimerListEntry['orbel'] | null {
  const id = nonEmptyTrimmed(orbel?.id)
  const homeSessionId = nonEmptyTrimmed(orbel?.homeSessionId)
  if (!orbel || !id || !homeSessionId) return null
  return {
    id,
    name: asText(orbel.name) ?? '',
    avatarId: nonEmptyTrimmed(orbel.avatarId),
    homeSessionId,
    timersEnabled: orbel.timersEnabled !== false,
  }
}
