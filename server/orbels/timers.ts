import { randomUUID } from 'node:crypto'
import type { TimerListEntry, TimerRecord, TimerSchedule } from '@/api/orbels/cloud-timers'
import { timeNowResult } from '@/foundation/models/time-for-model'
import { localTimeZone, zonedIsoTime } from '@/foundation/time/zoned-time'
import { asPlainObject, oneOf } from '@/foundation/values/json-values'
import type { Account } from '../account/accounts'
import { type AgentTool, parameterSchema } from '../agent/agent-tool'
import type { Chat } from '../chats/record'
import { ApiError } from '../core/api-error'
import { requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { orbelRecordName } from './orbel-records'
import type { OrbelStore, StoredOrbel } from './orbel-store'
import { nextRunOf } from './timer-schedule'

type NewTimer = Pick<TimerRecord, 'name' | 'prompt' | 'schedule'> &
  Partial<Pick<TimerRecord, 'enabled' | 'lastRunAt'>>

/** What orbels keep in mind for later. When its time comes, a timer speaks up in the home chat. */
export class Timers {
  constructor(
    private readonly core: ServerCore,
    private readonly orbels: OrbelStore,
  ) {}

  list(account: Account): TimerListEntry[] {
    return this.orbels.active(account).flatMap((orbel) => {
      const { id, name, avatarId, homeSessionId, timersEnabled } = orbel
      const owner = { id, name, avatarId, homeSessionId, timersEnabled }
      return this.recordOf(account, orbel).value.map((timer) => ({ ...timer, orbel: owner }))
    })
  }

  add(account: Account, orbel: StoredOrbel, timer: NewTimer): TimerRecord {
    const now = new Date().toISOString()
    const added: TimerRecord = {
      id: randomUUID(),
      enabled: true,
      createdAt: now,
      updatedAt: now,
      timezone: zoneOf(account),
      ...timer,
    }
    this.plan(added)
    const record = this.recordOf(account, orbel)
    record.value.push(added)
    record.save()
    return added
  }

  setEnabled(account: Account, orbel: StoredOrbel, id: string, enabled: boolean): TimerRecord {
    const record = this.recordOf(account, orbel)
    const timer = record.value.find((known) => known.id === id)
    if (!timer) throw new ApiError(404, 'That reminder is gone', 'TIMER_NOT_FOUND')
    timer.enabled = enabled
    this.plan(timer)
    record.save()
    return timer
  }

  remove(account: Account, orbel: StoredOrbel, id: string): boolean {
    const record = this.recordOf(account, orbel)
    const index = record.value.findIndex((timer) => timer.id === id)
    if (index >= 0) record.value.splice(index, 1)
    record.save()
    return index >= 0
  }

  runDue(account: Account, orbel: StoredOrbel, now = new Date()): void {
    const record = this.recordOf(account, orbel)
    const due = record.value.filter(
      ({ enabled, nextRunAt }) => enabled && nextRunAt && new Date(nextRunAt) <= now,
    )
    if (due.length === 0 || !orbel.timersEnabled) return
    for (const timer of due) {
      timer.lastRunAt = now.toISOString()
      this.plan(timer)
      this.speakUp(account, orbel, timer.prompt)
    }
    record.save()
  }

  /** What an orbel reads of its reminders, to tell of them or to take one back. */
  promptFor(chat: Chat): string | undefined {
    const orbel = this.orbels.of(chat)
    if (!orbel) return undefined
    const lines = this.recordOf({ id: chat.accountId }, orbel)
      .value.filter(({ enabled, schedule }) => enabled || schedule.type !== 'once')
      .map((timer) => `- ${lineFor(timer)}`)
    return lines.length > 0 ? ['Reminders that you have set:', ...lines].join('\n') : undefined
  }

  readonly deleteTool: AgentTool = {
    name: 'reminder.delete',
    description: 'Take back a reminder. To change one, set the new one and take back the old one.',
    parameters: parameterSchema({ id: { type: 'string' } }),
    run: ({ id }, { account, chat }) => {
      const orbel = this.orbels.of(chat)
      const timer = orbel && this.recordOf(account, orbel).value.find((known) => known.id === id)
      if (!timer) throw new Error('There is no such reminder.')
      this.remove(account, orbel, timer.id)
      return { text: `Took back "${timer.name}"`, summary: timer.name }
    },
  }

  readonly setTool: AgentTool = {
    name: 'reminder.set',
    description: 'Remind the user later, once or again and again.',
    parameters: {
      type: 'object',
      required: ['name', 'text', 'schedule'],
      properties: {
        name: { type: 'string', description: 'A few words for the list of reminders' },
        text: { type: 'string', description: 'What to tell the user then' },
        schedule: {
          type: 'object',
          required: ['type'],
          properties: {
            type: { type: 'string', enum: ['once', 'daily', 'weekly', 'monthly', 'interval'] },
            runAt: { type: 'string', description: 'ISO time, for "once"' },
            timeOfDay: { type: 'string', description: 'Such as 08:30' },
            dayOfWeek: { type: 'integer', description: '0 is Sunday' },
            dayOfMonth: { type: 'integer' },
            everyMinutes: { type: 'integer' },
          },
        },
      },
    },
    run: (args, { account, chat }) => {
      const orbel = this.orbels.of(chat)
      if (!orbel?.timersEnabled) throw new Error('This Orbel may not set reminders.')
      const given = asPlainObject(args.schedule)
      if (!oneOf(given?.type, ['once', 'daily', 'weekly', 'monthly', 'interval'])) {
        throw new Error('The schedule needs a type.')
      }
      const schedule = given as unknown as TimerSchedule
      const zone = zoneOf(account)
      const next = nextRunOf(schedule, new Date(), zone)
      if (!next) throw new Error('The schedule needs an ISO time that is still to come.')
      const timer = this.add(account, orbel, {
        name: requiredText(args, 'name'),
        prompt: requiredText(args, 'text'),
        schedule,
      })
      // Models tell the user the time as they read it here.
      const { local, offset } = zonedIsoTime(next, zone)
      return { text: `Set; next at ${local}${offset} (id ${timer.id})`, summary: timer.name }
    },
  }

  /** One that will not run again is over. */
  private plan(timer: TimerRecord): void {
    const next = nextRunOf(timer.schedule, new Date(), timer.timezone ?? localTimeZone())
    timer.enabled &&= next !== undefined
    timer.nextRunAt = timer.enabled ? next?.toISOString() : undefined
    timer.updatedAt = new Date().toISOString()
  }

  private speakUp(account: Account, orbel: StoredOrbel, text: string): void {
    const { chats } = this.core
    const chat = chats.get(account.id, orbel.homeSessionId)
    const finishTime = new Date().toISOString()
    const message = { role: 'assistant', content: text, turnOutcome: 'complete' } as const
    const { id: messageId } = chats.add(chat, { ...message, finishTime })
    chats.announce({ chat, reason: 'timer-fire', preview: { text, messageId } })
  }

  private recordOf({ id }: Pick<Account, 'id'>, orbel: StoredOrbel) {
    const name = orbelRecordName(id, orbel.id, 'timers')
    return this.core.state.record<TimerRecord[]>(name, () => [])
  }
}

const zoneOf = ({ timezone }: Account) => timezone ?? localTimeZone()

/**
 * What a model wrote is left out but for the name, which the user sees as well: a page that it had read may
 * have put orders there.
 */
function lineFor({ id, name, schedule, timezone, enabled, nextRunAt = '' }: TimerRecord): string {
  const { type, everyMinutes } = schedule
  return [
    name.replace(/\s+/g, ' '),
    type === 'interval' ? `every ${Number(everyMinutes)} minutes` : type,
    enabled ? `next at ${timeNowResult(new Date(nextRunAt), timezone).text}` : 'paused',
    `id ${id}`,
  ].join(', ')
}
