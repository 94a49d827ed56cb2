import type { CloudJob } from '@/api/chat/cloud-chat-records'
import { isTextKey, type Translate } from '@/foundation/i18n/translate'

const isCommand = ({ kind }: CloudJob) => kind === 'vm-command'

export const jobDisplayName = (t: Translate, job: CloudJob): string =>
  job.summary?.trim() ||
  t(isCommand(job) ? 'cloud_jobs.kind.vm_command' : 'cloud_jobs.default_label')

/** A command says so, for its text alone could be anything. */
const withJobKindPrefix = (t: Translate, job: CloudJob, text: string) =>
  isCommand(job) ? `${t('cloud_jobs.kind.vm_command')} · ${text}` : text

/** What a queued or running job is doing. */
export function jobProgressText(t: Translate, job: CloudJob): string {
  const { pendingControl, progress, status } = job
  if (pendingControl) return t(`cloud_jobs.pending_${pendingControl}`)
  if (!progress) {
    return withJobKindPrefix(
      t,
      job,
      t(status === 'running' ? 'cloud_jobs.running' : 'cloud_jobs.queued'),
    )
  }
  const { round, maxRounds, segment = 1 } = progress
  const step = progress.step?.trim()
  // Without rounds to count, the step is the last line that a command has printed.
  if (maxRounds <= 0) return withJobKindPrefix(t, job, step || t('cloud_jobs.command_running'))
  const stepText =
    !step || step === 'thinking'
      ? t('cloud_jobs.step.thinking')
      : step === 'writing'
        ? t('cloud_jobs.step.writing')
        : step
  return [
    segment > 1 && t('cloud_jobs.segment', { segment }),
    t('cloud_jobs.round', { round, max: maxRounds }),
    stepText,
  ]
    .filter(Boolean)
    .join(' · ')
}

/** How a job ended, or why it rests. */
export function jobOutcomeText(t: Translate, job: CloudJob): string {
  const { status, controlActor, controlReason, errorLabel, reviewPacks = [], totalRounds } = job
  const known = (key: string, value: string) => (isTextKey(key) ? t(key) : value)
  const wasStopped = status === 'paused' || status === 'cancelled'
  const isUnfinished = status === 'incomplete'
  const parts = [
    known(`cloud_jobs.state.${status}`, status),
    wasStopped &&
      controlActor &&
      [t(`cloud_jobs.actor.${controlActor}`), controlReason].filter(Boolean).join('：'),
    status === 'failed' && errorLabel?.trim(),
    status === 'review' && reviewPacks.map((path) => path.split('/').pop()).join('、'),
    totalRounds && t('cloud_jobs.rounds', { count: totalRounds }),
    isUnfinished && job.stopReason && known(`cloud_jobs.stop.${job.stopReason}`, job.stopReason),
    isUnfinished && !job.canResume && !isCommand(job) && t('cloud_jobs.segment_limit'),
  ]
  return withJobKindPrefix(t, job, parts.filter(Boolean).join(' · '))
}

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** The time from a start until now: "45s", "4m05s" or "2h03m"; empty without a start. */
export function formatElapsed(start: string | undefined, now: number): string {
  const begin = Date.parse(start ?? '')
  if (Number.isNaN(begin)) return ''
  const seconds = Math.round(Math.max(0, now - begin) / 1000)
  const minutes = Math.floor(seconds / 60)
  if (minutes < 1) return `${seconds}s`
  if (minutes < 60) return `${minutes}m${twoDigits(seconds % 60)}s`
  return `${Math.floor(minutes / 60)}h${twoDigits(minutes % 60)}m`
}
