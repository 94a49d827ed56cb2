import type { CloudJob } from '@/api/chat/cloud-chat-records'
import { ask } from '@/foundation/ask'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { FoldingSection } from '@/foundation/widgets/FoldingSection'
import { failReadably } from '../cloud-orbel-error-text'
import { useRowActions } from '../use-row-actions'
import { formatElapsed, jobDisplayName, jobOutcomeText, jobProgressText } from './job-texts'
import './activity.css'
import type { ReactNode } from 'react'
import { useNow } from '@/foundation/time/use-now'

type CloudJobControl = 'pause' | 'cancel' | 'start'

interface CloudJobsSectionProps {
  running: CloudJob[]
  recent: CloudJob[]
  onOpenResult: (messageId: string) => void
  onResume: (jobId: string) => Promise<unknown>
  onControl: (jobId: string, action: CloudJobControl) => Promise<unknown>
}

const CANCELLABLE = ['paused', 'incomplete', 'review']

/** What an agent does in the background, and what came of it. */
export function CloudJobsSection({
  running,
  recent,
  onOpenResult,
  onResume,
  onControl,
}: CloudJobsSectionProps) {
  const { t } = useI18n()
  const actions = useRowActions()
  if (running.length + recent.length === 0) return null

  const button = (
    { id, status }: CloudJob,
    key: CloudJobControl | 'resume',
    act: () => Promise<unknown>,
  ) => {
    const inReview = status === 'review'
    const isReviewAnswer = inReview && (key === 'cancel' || key === 'resume')
    const look = key === 'cancel' && !inReview ? 'is-danger is-quiet' : ''
    return (
      <button
        type="button"
        className={`m-button is-small ${look}`}
        title={t(
          isReviewAnswer ? `cloud_jobs.action.review_${key}.hint` : `cloud_jobs.action.${key}.hint`,
        )}
        disabled={actions.isBusy(id)}
        onClick={() =>
          void actions.run(id, () => act().catch(failReadably(t, 'cloud_jobs.action_failed')))
        }
      >
        {actions.isBusy(id) && key === 'resume' ? '…' : t(`cloud_jobs.action.${key}`)}
      </button>
    )
  }
  const controlButton = (job: CloudJob, control: 'pause' | 'start') =>
    button(job, control, () => onControl(job.id, control))
  const endButton = (job: CloudJob) =>
    button(job, 'cancel', async () => {
      const question =
        job.status === 'review' ? 'cloud_jobs.review_cancel_confirm' : 'cloud_jobs.cancel_confirm'
      if (await ask(t(question, { name: jobDisplayName(t, job) })))
        await onControl(job.id, 'cancel')
    })

  return (
    <FoldingSection title={t('cloud_jobs.section')} count={running.length + recent.length}>
      <ul>
        {running.map((job) => (
          <RunningJobRow key={job.id} job={job}>
            {!job.pendingControl && (
              <div className="m-job-actions">
                {controlButton(job, 'pause')}
                {endButton(job)}
              </div>
            )}
          </RunningJobRow>
        ))}
        {recent.map((job) => {
          const { id, status, canResume, resultMessageId } = job
          const isResumable = canResume && (status === 'incomplete' || status === 'review')
          return (
            <RestingJobRow
              key={id}
              job={job}
              onOpen={resultMessageId ? () => onOpenResult(resultMessageId) : undefined}
            >
              {CANCELLABLE.includes(status) && (
                <div className="m-job-actions">
                  {status === 'paused' && controlButton(job, 'start')}
                  {isResumable && button(job, 'resume', () => onResume(id))}
                  {endButton(job)}
                </div>
              )}
            </RestingJobRow>
          )
        })}
      </ul>
      {actions.error && (
        <p role="alert" className="m-field-hint is-error m-job-error">
          {actions.error}
        </p>
      )}
    </FoldingSection>
  )
}

interface JobLineProps {
  job: CloudJob
  detail: string
  elapsed: string
  /** Leads to what the job has brought. */
  onOpen?: () => void
  /** What can be done with it. */
  children: ReactNode
}

function JobLine({ job, detail, elapsed, onOpen, children }: JobLineProps) {
  const { t } = useI18n()
  const content = (
    <>
      <span className={`m-job-dot is-${job.status}`} />
      <span className="m-row-texts">
        <span className="m-row-title">{jobDisplayName(t, job)}</span>
        <span className="m-row-detail">{detail}</span>
      </span>
      <span className="m-job-time">{elapsed}</span>
    </>
  )
  const title = onOpen ? t('cloud_jobs.open_result') : job.summary || job.id
  return (
    <li className="m-job">
      {onOpen ? (
        <button type="button" className="m-row-main" title={title} onClick={onOpen}>
          {content}
        </button>
      ) : (
        <div className="m-row-main" title={title}>
          {content}
        </div>
      )}
      {children}
    </li>
  )
}

function RunningJobRow({ job, children }: { job: CloudJob; children: ReactNode }) {
  const { t } = useI18n()
  const now = useNow(1000)
  const elapsed = formatElapsed(job.startedAt ?? job.createdAt, now)
  return (
    <JobLine job={job} detail={jobProgressText(t, job)} elapsed={elapsed}>
      {children}
    </JobLine>
  )
}

type RestingJobRowProps = Pick<JobLineProps, 'job' | 'onOpen' | 'children'>

function RestingJobRow({ job, onOpen, children }: RestingJobRowProps) {
  const { t } = useI18n()
  const end = Date.parse(job.finishedAt ?? '')
  const elapsed = Number.isNaN(end) ? '' : formatElapsed(job.startedAt, end)
  return (
    <JobLine job={job} detail={jobOutcomeText(t, job)} elapsed={elapsed} onOpen={onOpen}>
      {children}
    </JobLine>
  )
}
