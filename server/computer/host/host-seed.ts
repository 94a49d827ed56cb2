import type { HarnessMessage } from '@/computer/link/harness-records'
import type { HostRecord, HostSession } from './host-record'
import { SAMPLE_FILES } from './sample-files'

const HOUR = 3_600_000
const DAY = 24 * HOUR

type Line = string | (Pick<HarnessMessage, 'content'> & Partial<HarnessMessage>)

interface Seed extends Partial<HostSession> {
  id: string
  title: string
  /** How long ago the last word was written. */
  ageMs: number
  /** The user speaks first. */
  lines: Line[]
}

function session({ ageMs, lines, ...fields }: Seed): HostSession {
  const end = Date.now() - ageMs
  const messages = lines.map((line, index): HarnessMessage => {
    const isReply = index % 2 === 1
    const createdAt = new Date(end - (lines.length - index) * 60_000).toISOString()
    return {
      id: `${fields.id}-${index + 1}`,
      role: isReply ? 'assistant' : 'user',
      createdAt,
      ...(isReply && {
        modelId: 'studio-large',
        turnOutcome: 'complete',
        finishTime: createdAt,
        consumedCredits: 0.8,
      }),
      ...(typeof line === 'string' ? { content: line } : line),
    }
  })
  const lastAt = messages.at(-1)?.createdAt ?? new Date(end).toISOString()
  return {
    revision: messages.length + 1,
    updatedAt: lastAt,
    lastMessageAt: lastAt,
    messages,
    files: [],
    changes: [],
    unanswered: [],
    taken: {},
    ...fields,
  }
}

const LONG_TASK = Array.from({ length: 2000 }, (_, index) =>
  index % 2 === 0
    ? `Page ${index / 2 + 1}: is it ready?`
    : `Page ${(index + 1) / 2} is proofread. Two commas, no other changes.`,
)

const REPORT = `# Solar roof

| Month | kWh |
| --- | ---: |
| May | 412 |
| June | 467 |

June was the best month so far.
`

export const studioMac = (): HostRecord => ({
  deviceId: 'studio',
  deviceName: 'Studio Mac',
  system: 'mac',
  hasPassword: false,
  maxConcurrentChatTurns: 2,
  catalogEpoch: 1,
  allowed: [],
  models: [
    {
      id: 'studio-large',
      name: 'Studio Large',
      supportsVision: true,
      reasoningEfforts: ['low', 'high'],
      defaultReasoningEffort: 'low',
      multiplier: 2,
    },
    { id: 'studio-small', name: 'Studio Small', supportsVision: true, multiplier: 0.5 },
    { id: 'studio-text', name: 'Studio Text', supportsVision: false },
  ],
  defaultMainModelId: 'studio-large',
  orbels: [
    { id: 'ren', name: 'Ren', avatarId: 'kai', homeSessionId: 'home-ren' },
    {
      id: 'mo',
      name: '墨',
      avatarId: 'fig1-arch-green-none-tall-o-antenna',
      homeSessionId: 'home-mo',
      activity: 'dreaming',
    },
    { id: 'ivy', name: 'Ivy', avatarId: 'sola', homeSessionId: 'home-ivy' },
  ],
  groupChats: [
    {
      id: 'garden',
      title: 'Garden plans',
      hubSessionId: 'group-garden',
      hostOrbelId: 'ren',
      memberOrbelIds: ['ren', 'ivy'],
      memberNames: { ren: 'Ren (beds)', ivy: 'Ivy (water)' },
      iconParts: ['Re', 'Iv'],
      hasCustomIcon: true,
      iconRev: 1,
      status: 'active',
      updatedAt: new Date(Date.now() - 5 * HOUR).toISOString(),
    },
  ],
  groupIcons: {
    garden: {
      mimeType: 'image/svg+xml',
      content: Buffer.from(SAMPLE_FILES['hills.svg']?.content ?? '').toString('base64'),
    },
  },
  sessions: [
    session({
      id: 'solar',
      title: 'Solar roof report',
      isPinned: true,
      ageMs: 3 * DAY,
      lines: [
        'Turn the meter readings into a short report.',
        {
          content:
            'The report is in `report.md`. June was the best month so far: **467 kWh**, 13 % more than May.',
          toolExecutions: [
            { id: 't1', toolName: 'file_read', status: 'success', summary: 'Read readings.csv' },
            { id: 't2', toolName: 'file_write', status: 'success', summary: 'Write report.md' },
          ],
        },
      ],
      files: ['report.md', 'hills.svg', 'menu.html'].map((path) => {
        const sample = SAMPLE_FILES[path] ?? { content: REPORT, encoding: 'utf8' as const }
        const updatedAt = new Date(Date.now() - 3 * DAY).toISOString()
        const messageId = path === 'hills.svg' ? undefined : 'solar-2'
        return { path, ...sample, bytes: Buffer.byteLength(sample.content), updatedAt, messageId }
      }),
    }),
    session({
      id: 'untitled',
      title: '',
      ageMs: 30 * 60_000,
      lines: [
        '帮我把下载文件夹里的发票按月份整理好。',
        '整理好了：三月 4 张，四月 6 张，五月 2 张，都在「发票」文件夹里。',
      ],
    }),
    session({
      id: 'proof',
      title: 'Proofread the manual',
      ageMs: 2 * HOUR,
      lines: LONG_TASK,
    }),
    session({
      id: 'backup',
      title: 'Back up the photo library',
      ageMs: 6 * HOUR,
      lines: [
        'Copy the photo library to the external disk.',
        {
          content: 'I started with 2019 and got as far as',
          turnOutcome: 'error',
          streamError: 'The disk was unplugged.',
        },
      ],
    }),
    session({
      id: 'rename',
      title: 'Rename the scans',
      ageMs: 9 * HOUR,
      lines: [
        'Give the scans names that say what they are.',
        {
          content: 'The first forty have their names now. The next ones are letters from',
          turnOutcome: 'stopped',
        },
      ],
    }),
    session({ id: 'empty', title: 'Ideas for Saturday', ageMs: 8 * DAY, lines: [] }),
    session({
      id: 'home-ren',
      title: 'Ren',
      isHome: true,
      orbelId: 'ren',
      ageMs: HOUR,
      lines: ['Anything new?', 'The build of last night is green, and your disk has 212 GB left.'],
    }),
    session({
      id: 'home-mo',
      title: '墨',
      isHome: true,
      orbelId: 'mo',
      ageMs: 2 * DAY,
      lines: ['早上好', '早上好！昨天的三封草稿都放在桌面上了。'],
    }),
    session({
      id: 'home-ivy',
      title: 'Ivy',
      isHome: true,
      orbelId: 'ivy',
      ageMs: 4 * DAY,
      lines: [],
    }),
    ...['Tests of the parser', 'Release notes'].map((title, index) =>
      session({
        id: `clone-${index + 1}`,
        title,
        orbelId: 'ren',
        orbelRole: 'clone',
        cloneStatus: 'active',
        ageMs: (index + 1) * HOUR,
        lines: [title, 'I am on it, and tell you here when it is done.'],
      }),
    ),
    session({
      id: 'group-garden',
      title: 'Garden plans',
      groupHub: true,
      orbelRole: 'group',
      groupId: 'garden',
      orbelId: 'ren',
      ageMs: 5 * HOUR,
      lines: [
        'Where do the tomatoes go?',
        { content: 'Along the south wall, in two rows.', speakerOrbelId: 'ren' },
        'And who waters them?',
        {
          content: 'The drip line reaches them. I set it to six in the morning.',
          speakerOrbelId: 'ivy',
        },
      ],
    }),
  ],
})

export const officePc = (): HostRecord => ({
  deviceId: 'office',
  deviceName: 'Office PC',
  system: 'windows',
  hasPassword: true,
  maxConcurrentChatTurns: 1,
  catalogEpoch: 1,
  allowed: [],
  models: [{ id: 'office', name: 'Office', supportsVision: true }],
  defaultMainModelId: 'office',
  orbels: [{ id: 'lee', name: 'Lee', avatarId: 'jun', homeSessionId: 'home-lee' }],
  groupChats: [],
  groupIcons: {},
  sessions: [
    session({
      id: 'invoices',
      title: 'Invoices of the quarter',
      ageMs: DAY,
      lines: [
        'Which invoices are still open?',
        'Two: **1043** (Harbour Café, 380 €) and **1051** (Lindqvist, 1,240 €).',
      ],
    }),
    session({
      id: 'minutes',
      title: '会议纪要',
      ageMs: 2 * DAY,
      lines: ['把周一的录音写成纪要。', '写好了，共三项决定、五个待办。'],
    }),
    session({ id: 'home-lee', title: 'Lee', isHome: true, orbelId: 'lee', ageMs: DAY, lines: [] }),
  ],
})
