import { expect, test } from 'vitest'
import type { CloudJob } from '@/api/chat/cloud-chat-records'
import { translate } from '@/foundation/i18n/translate'
import { formatElapsed, jobOutcomeText, jobProgressText } from './job-texts'

const t = translate.bind(null, 'en')
const job = (fields: Partial<CloudJob>): CloudJob => ({ id: '1', status: 'running', ...fields })
const progress = { round: 3, maxRounds: 25 }

test.each<[Partial<CloudJob>, string]>([
  [{ progress, pendingControl: 'pause' }, 'Pausing after this step'],
  [{ status: 'queued' }, 'Queued'],
  [{ kind: 'vm-command' }, 'Command · Running'],
  [{ progress }, 'Round 3/25 · thinking'],
  [{ progress: { ...progress, segment: 2, step: 'writing' } }, 'Run 2 · Round 3/25 · writing'],
  [
    { progress: { ...progress, segment: 1, step: 'math.calculate' } },
    'Round 3/25 · math.calculate',
  ],
  [{ kind: 'vm-command', progress: { round: 0, maxRounds: 0, step: ' 40% ' } }, 'Command · 40%'],
  [{ progress: { round: 0, maxRounds: 0 } }, 'Command is running'],
])('a running job %j', (fields, text) => expect(jobProgressText(t, job(fields))).toBe(text))

test.each([
  [undefined, '思考中'],
  ['thinking', '思考中'],
  ['writing', '撰写中'],
])('the step %s in Chinese', (step, text) => {
  const chinese = translate.bind(null, 'zh')
  expect(jobProgressText(chinese, job({ progress: { ...progress, step } }))).toContain(text)
})

test.each<[Partial<CloudJob>, string]>([
  [{ status: 'ok', totalRounds: 4 }, 'Done · 4 rounds'],
  [{ status: 'paused', controlActor: 'user', controlReason: 'Lunch' }, 'Paused · by you：Lunch'],
  [{ status: 'failed', errorLabel: ' No archive ' }, 'Failed · No archive'],
  [{ status: 'review', reviewPacks: ['a/cards', 'plan'] }, 'Awaiting your review · cards、plan'],
  [{ status: 'incomplete', stopReason: 'wall', canResume: true }, 'Unfinished · out of time'],
  [
    { status: 'incomplete', stopReason: 'a flood' },
    "Unfinished · a flood · Can't be continued any further",
  ],
  [
    { status: 'incomplete', kind: 'vm-command', stopReason: 'restart' },
    'Command · Unfinished · the service restarted',
  ],
])('a job at rest %j', (fields, text) => expect(jobOutcomeText(t, job(fields))).toBe(text))

test.each([
  [59.4, '59s'],
  [245, '4m05s'],
  [3725, '1h02m'],
  [-5, '0s'],
])('after %f seconds', (seconds, text) => {
  const start = new Date(1_700_000_000_000)
  expect(formatElapsed(start.toISOString(), start.getTime() + seconds * 1000)).toBe(text)
  expect(formatElapsed('soon', 0)).toBe('')
})
