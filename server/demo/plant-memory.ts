import { randomUUID } from 'node:crypto'
import type { MemoryCardItem } from '@/api/memory/memory-cards'
import type { TimerRecord } from '@/api/orbels/cloud-timers'
import type { Account } from '../account/accounts'
import type { BackgroundTask } from '../chats/record'
import type { ServerCore } from '../core/server-core'
import { CardStore } from '../memory/cards'
import { Minds } from '../memory/mind'
import { OrbelStore } from '../orbels/orbel-store'
import { Timers } from '../orbels/timers'

const MINUTE_MS = 60_000
const DAY_MS = 24 * 60 * MINUTE_MS

const daysAgo = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString()
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * MINUTE_MS).toISOString()

interface DemoMind {
  files: [path: string, isMerged: boolean | undefined, daysOld: number, content: string][]
  cards: Partial<MemoryCardItem>[]
  timers: (Pick<TimerRecord, 'name' | 'prompt' | 'schedule'> & Partial<TimerRecord>)[]
}

const ADA: DemoMind = {
  files: [
    [
      'MEMORY.md',
      undefined,
      1,
      '# What I know\n\n- Writes for neighbours and colleagues, hardly ever for experts.\n- Likes a reason for each change, in a few words.\n- Deletes "kindly", and thanks me for it.',
    ],
    ['journal/monday.md', true, 4, '- The notice about the stairs went from 90 words to 22.'],
    ['journal/today.md', false, 0, '- A note to my neighbours about Saturday.'],
    ['scratch/phrases.md', undefined, 2, 'It will be loud. Sorry, and thank you!'],
  ],
  cards: [
    { key: 'name', content: 'Dee' },
    { key: 'location', content: 'Lives in Porto' },
    { content: 'Writes for neighbours and colleagues, hardly ever for experts' },
    { content: 'Keeps answers short' },
    { content: 'Would rather call than write', origin: 'inferred', updatedAt: daysAgo(120) },
    { content: 'Has trouble reading small print', sensitive: true, visibility: 'private' },
    { content: 'Give the reason for each change in a few words', block: 'agreement' },
  ],
  timers: [
    {
      name: 'A page before breakfast',
      prompt: 'Good morning! Ten minutes and a blank page: what is on your mind?',
      schedule: { type: 'daily', timeOfDay: '07:30' },
    },
    {
      name: 'Proofread the newsletter',
      prompt: 'The newsletter goes out tomorrow. Shall we read it together?',
      schedule: { type: 'weekly', dayOfWeek: 4, timeOfDay: '16:00' },
    },
    {
      name: 'Renovation: tell the neighbours',
      prompt: 'The note to your neighbours should hang in the hall today.',
      schedule: { type: 'once', runAt: daysAgo(1).slice(0, 16).replace('T', ' ') },
      lastRunAt: daysAgo(1),
    },
  ],
}

const XIAOMAN: DemoMind = {
  files: [
    ['MEMORY.md', undefined, 3, '# 关于你\n\n- 家里常备鸡蛋和番茄。\n- 只用一口锅做饭。'],
    ['journal/today.md', false, 0, '- 用户说：两个番茄、三个鸡蛋，还有昨天的米饭。'],
  ],
  cards: [
    { key: 'location', content: '住在里斯本' },
    { content: 'Keeps answers short' },
    { content: '不吃香菜' },
    { content: '只用一口锅做饭' },
    { content: '周末才有时间买菜' },
    { content: '可能在学烘焙', origin: 'inferred', updatedAt: daysAgo(95) },
    { content: '菜谱不超过五步', block: 'agreement' },
  ],
  timers: [
    {
      name: '清点冰箱',
      prompt: '月底啦，冰箱里还剩什么？我们把它们吃完。',
      schedule: { type: 'monthly', dayOfMonth: 28, timeOfDay: '18:00' },
    },
    {
      name: '起来走走',
      prompt: '坐了很久了，起来走一走。',
      schedule: { type: 'interval', everyMinutes: 90 },
      enabled: false,
      lastRunAt: daysAgo(2),
    },
  ],
}

/** Gives the planted orbels something to remember, to remind of and to work on. */
export function plantDemoMemory(core: ServerCore, account: Account): void {
  const orbels = new OrbelStore(core)
  const minds = new Minds(core, orbels)
  const cards = new CardStore(core.state)
  const timers = new Timers(core, orbels)
  const [ada, xiaoman] = orbels.all(account).filter(({ kind }) => kind === 'user')
  if (!ada || !xiaoman) return

  for (const [orbel, mind] of [[ada, ADA] as const, [xiaoman, XIAOMAN] as const]) {
    for (const [relativePath, merged, daysOld, content] of mind.files) {
      const folder = relativePath.split('/')[0]
      const group = folder === 'journal' || folder === 'scratch' ? folder : 'memory'
      const file = {
        relativePath,
        group,
        content,
        ...(merged !== undefined && { merged }),
      } as const
      minds.write(account, orbel, file, Date.now() - daysOld * DAY_MS)
    }
    for (const card of mind.cards) {
      cards.add(account, { ...card, orbelId: orbel.id }, { action: 'add' })
    }
    for (const timer of mind.timers) timers.add(account, orbel, timer)
  }
  cards.add(account, { key: 'name', content: 'Dee', lockedByUser: true }, { action: 'user_add' })

  const home = core.chats.get(account.id, ada.homeSessionId)
  home.tasks = demoTasks(home.messages.at(-1)?.id)
  core.chats.save(home)
}

/** Work in every state in which it can rest. */
function demoTasks(resultMessageId?: string): BackgroundTask[] {
  const task = (summary: string, fields: Partial<BackgroundTask>): BackgroundTask => ({
    id: randomUUID(),
    kind: 'agent',
    summary,
    instructions: '/play tools',
    status: 'ok',
    createdAt: minutesAgo(60),
    startedAt: minutesAgo(58),
    finishedAt: minutesAgo(54),
    totalRounds: 4,
    ...fields,
  })
  return [
    task('Shorten the notice for the hall', { resultMessageId }),
    task('Collect the old newsletters', {
      status: 'failed',
      errorLabel: 'The archive is empty',
    }),
    task('Translate the house rules', {
      status: 'cancelled',
      controlActor: 'user',
      controlReason: 'There is a translation already',
    }),
    task('Compare three print shops', {
      status: 'incomplete',
      stopReason: 'rounds',
      totalRounds: 25,
      canResume: true,
    }),
    task('Sketch the invitation', {
      status: 'review',
      reviewPacks: ['invitation/postcards'],
      canResume: true,
    }),
    task('Proofread the long letter', {
      status: 'paused',
      controlActor: 'user',
      totalRounds: undefined,
      finishedAt: undefined,
    }),
  ]
}
