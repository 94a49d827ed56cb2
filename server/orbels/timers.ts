import { randomUUID } from 'node:crypto'
import {
  isFinishedOnceTimer,
  type TimerListEntry,
  type TimerRecord,
  type TimerSchedule,
} from '@/api/orbels/cloud-timers'
import { timeNowResult } from '@/foundation/models/time-for-model'
import { localTimeZone, zonedIsoTime } from '@/foundation/time/zoned-time'
import { cutText } from '@/foundation/values/cut-text'
import {
  asPlainObject,
  type JsonObject,
  nonEmptyTrimmed,
  oneOf,
} from '@/foundation/values/json-values'
import { zoneOf } from '../account/account-time'
import type { Account } from '../account/accounts'
import { type AgentTool, parameterSchema, type ToolContext } from '../agent/agent-tool'
import { WITHOUT_BUTLER } from '../agent/app-guide'
import type { Chat } from '../chats/record'
import { ApiError } from '../core/api-error'
import { requiredText } from '../core/request-body'
import type { ServerCore } from '../core/server-core'
import { orbelRecordName } from './orbel-records'
import type { OrbelStore, StoredOrbel } from './orbel-store'
import { nextRunOf } from './timer-schedule'

/** It goes out with each message of most chats. */
const MAX_NAME = 100
/** Of reminders that are over: each phone reads the whole list whenever it is opened or put away. */
const MAX_OVER = 20

interface StoredTimer extends TimerRecord {
  /** What the orbel works out when the time has come; the prompt is told if that fails. */
  task?: string
}

type NewTimer = Pick<StoredTimer, 'name' | 'prompt' | 'schedule'> &
  Partial<Pick<StoredTimer, 'enabled' | 'lastRunAt' | 'task'>>

/** Chats on a device are not known here. */
type TimerCaller = Pick<ToolContext, 'account' | 'task'> & {
  chat?: Pick<Chat, 'accountId' | 'orbelId' | 'lane'>
}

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
    const added: StoredTimer = {
      id: randomUUID(),
      enabled: true,
      createdAt: now,
      updatedAt: now,
      timezone: zoneOf(account),
      ...timer,
    }
    this.plan(added)
    const record = this.recordOf(account, orbel)
    const over = record.value.filter(isFinishedOnceTimer).slice(0, -MAX_OVER)
    for (const timer of over) record.value.splice(record.value.indexOf(timer), 1)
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
      this.speakUp(account, orbel, timer)
    }
    record.save()
  }

  /** What an orbel reads of its reminders, to tell of them or to take one back. */
  promptFor(chat: Pick<Chat, 'accountId' | 'orbelId'>): string | undefined {
    const orbel = this.orbels.keeperOf(chat)
    if (!orbel) return undefined
    const lines = this.recordOf({ id: chat.accountId }, orbel)
      .value.filter(isListed)
      .map((timer) => `- ${lineFor(timer)}`)
    return ['Reminders that you have set:', ...(lines.length > 0 ? lines : ['none'])].join('\n')
  }

  readonly deleteTool: AgentTool<TimerCaller> = {
    name: 'reminder.delete',
    description: 'Take back a reminder. To change one, set the new one and take back the old one.',
    parameters: parameterSchema({ id: REMINDER_ID }),
    run: ({ id }, { account, chat }) => {
      const { orbel, timer } = this.find(account, chat, id)
      this.remove(account, orbel, timer.id)
      const text = `Took back "${timer.name}"${this.listFor(account, chat)}`
      return { text, summary: `− ${timer.name}` }
    },
  }

  readonly pauseTool: AgentTool<TimerCaller> = {
    name: 'reminder.pause',
    description: 'Pause a reminder that comes again and again, or let it go on.',
    parameters: parameterSchema(
      {
        id: REMINDER_ID,
        until: {
          type: 'string',
          description:
            'From when on it comes again, such as 2026-10-06T00:00; the time now lets it go on at once. Without it, it stays paused',
        },
      },
      ['id'],
    ),
    run: ({ id, until }, { account, chat }) => {
      const { orbel, timer } = this.find(account, chat, id)
      if (timer.schedule.type === 'once') throw new Error('This one comes only once.')
      // A day alone would begin when it does in UTC.
      const runAt = nonEmptyTrimmed(until)?.replace(/^\d{4}-\d\d-\d\d$/, '$&T00:00')
      if (runAt && Number.isNaN(Date.parse(runAt))) throw new Error('"until" needs an ISO time.')
      const after = nextRunOf({ type: 'once', runAt }, new Date(), zoneOf(account))
      timer.enabled = Boolean(runAt)
      // What is paused until nine comes at nine.
      this.plan(timer, after && new Date(after.getTime() - 1))
      if (after && timer.schedule.type === 'interval') timer.nextRunAt = after.toISOString()
      this.recordOf(account, orbel).save()
      return { text: `${lineFor(timer)}${this.listFor(account, chat)}`, summary: timer.name }
    },
  }

  readonly setTool: AgentTool<TimerCaller> = {
    name: 'reminder.set',
    description: 'Remind the user later, or do something for them then, once or again and again.',
    parameters: {
      type: 'object',
      required: ['name', 'text', 'schedule'],
      properties: {
        name: { type: 'string', description: 'A few words for the list of reminders' },
        text: { type: 'string', description: 'What to tell the user then' },
        task: {
          type: 'string',
          description:
            'Only for what you have to work out then, such as a summary of the day: your instructions, complete in themselves, as you may not see this chat then. You have your tools, and can search the chats, but to what the user has written in notes you can only add: nobody is there to agree to more. The user gets your answer, or the text should that fail.',
        },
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
    run: (args, { account, chat, task: running }) => {
      const orbel = this.orbels.keeperOf(chat ?? { accountId: account.id })
      if (!orbel) throw new Error(WITHOUT_BUTLER)
      if (!orbel.timersEnabled) throw new Error('This Orbel may not set reminders.')
      const given = asPlainObject(args.schedule)
      if (!oneOf(given?.type, ['once', 'daily', 'weekly', 'monthly', 'interval'])) {
        throw new Error('The schedule needs a type.')
      }
      const schedule = withNumbers(given) as unknown as TimerSchedule
      const task = nonEmptyTrimmed(args.task)
      // It would be done with all that the home chat may do, which a messenger and a local chat may not. And work
      // that plans more of its kind, unseen, would never end.
      if (task && (!chat || chat.lane || running)) {
        throw new Error(
          'Here, only a text can be planned. For more, the user asks in a cloud chat.',
        )
      }
      const zone = zoneOf(account)
      const now = new Date()
      const next = nextRunOf(schedule, now, zone)
      if (!next) {
        throw new Error('The schedule needs "everyMinutes", or an ISO time that is still to come.')
      }
      const { local, offset } = zonedIsoTime(next, zone)
      if (schedule.type === 'once') {
        // The user reads it in the list of reminders. Of an hour that clocks repeat, it means the first.
        const runAt = local.slice(0, 16).replace('T', ' ')
        const isSame = nextRunOf({ type: 'once', runAt }, now, zone)?.getTime() === next.getTime()
        if (isSame) schedule.runAt = runAt
      }
      const timer = this.add(account, orbel, {
        name: requiredText(args, 'name'),
        prompt: requiredText(args, 'text'),
        task,
        schedule,
      })
      // Models tell the user the time as they read it here. Who corrects a message may mean only the new one.
      const text = `Set; next at ${local}${offset} (id ${timer.id}). If an earlier one is for the same thing, ask the user whether it stays.${this.listFor(account, chat)}`
      return { text, summary: timer.name }
    },
  }

  /** On a device, agents don't read the list before. Others in it may have the same name. */
  private listFor(account: Account, chat: TimerCaller['chat']): string {
    return chat ? '' : `\n${this.promptFor({ accountId: account.id })}`
  }

  private find(account: Account, chat: TimerCaller['chat'], id: unknown) {
    const caller = chat ?? { accountId: account.id }
    const orbel = this.orbels.keeperOf(caller)
    if (!orbel) throw new Error(WITHOUT_BUTLER)
    const timers = this.recordOf(account, orbel).value
    // Agents on a device don't read the ids. Of two with one name, the new one has been set before.
    const isNamed = (timer: TimerRecord) => isListed(timer) && timer.name === id
    const timer = timers.find((known) => known.id === id) ?? timers.find(isNamed)
    if (!timer) throw new Error(`There is no such reminder. ${this.promptFor(caller)}`)
    return { orbel, timer }
  }

  /** One that will not run again is over. */
  private plan(timer: TimerRecord, after = new Date()): void {
    const next = nextRunOf(timer.schedule, after, timer.timezone ?? localTimeZone())
    timer.enabled &&= next !== undefined
    timer.nextRunAt = timer.enabled ? next?.toISOString() : undefined
    timer.updatedAt = new Date().toISOString()
  }

  private speakUp(account: Account, orbel: StoredOrbel, { name, prompt: text, task }: StoredTimer) {
    const { chats, tasks } = this.core
    const chat = chats.get(account.id, orbel.homeSessionId)
    if (task) {
      const instructions = `Your reminder “${name}” is due. Do only this, whatever else is open here, and answer with the message for the user:\n\n${task}`
      // A slow model may need longer than until the next time.
      const isAtWork = chat.tasks?.some(
        (other) => other.instructions === instructions && /^(?:queued|running)$/.test(other.status),
      )
      if (isAtWork) return
      tasks.start(account, chat, { summary: name, instructions, reminder: text })
      return
    }
    const finishTime = new Date().toISOString()
    const message = { role: 'assistant', content: text, turnOutcome: 'complete' } as const
    const { id: messageId } = chats.add(chat, { ...message, finishTime })
    chats.announce({ chat, reason: 'timer-fire', preview: { text, messageId } })
  }

  private recordOf({ id }: Pick<Account, 'id'>, orbel: StoredOrbel) {
    const name = orbelRecordName(id, orbel.id, 'timers')
    return this.core.state.record<StoredTimer[]>(name, () => [])
  }
}

const REMINDER_ID = { type: 'string', description: 'Or its name' }

const isListed = ({ enabled, schedule }: TimerRecord) => enabled || schedule.type !== 'once'

/** Some models write numbers as texts, which devices pass over: "every 60 minutes" would ring there once. */
const withNumbers = (schedule: JsonObject = {}): JsonObject =>
  Object.fromEntries(
    Object.entries(schedule).map(([name, value]) => [
      name,
      typeof value === 'string' && /^\d+$/.test(value) ? Number(value) : value,
    ]),
  )

/**
 * What a model wrote is left out but for the name, which the user sees as well: a page that it had read may
 * have put orders there.
 */
function lineFor({ id, name, schedule, timezone, enabled, nextRunAt = '' }: TimerRecord): string {
  const { type, everyMinutes } = schedule
  return [
    cutText(name.replace(/\s+/g, ' '), MAX_NAME),
    type === 'interval' ? `every ${Number(everyMinutes)} minutes` : type,
    enabled ? `next at ${timeNowResult(new Date(nextRunAt), timezone).text}` : 'paused',
    `id ${id}`,
  ].join(', ')
}
