import type { ReactNode } from 'react'
import type { CloudJob } from '@/api/chat/cloud-chat-records'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useNow } from '@/foundation/time/use-now'
import { formatElapsed, jobDisplayName, jobOutcomeText, jobProgressText } from './job-texts'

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

export function RunningJobRow({ job, children }: { job: CloudJob; children: ReactNode }) {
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

export function RestingJobRow({ job, onOpen, children }: RestingJobRowProps) {
  const { t } = useI18n()
  const end = Date.parse(job.finishedAt ?? '')
  const elapsed = Number.isNaN(end) ? '' : formatElapsed(job.startedAt, end)
  return (
    <JobLine job={job} detail={jobOutcomeText(t, job)} elapsed={elapsed} onOpen={onOpen}>
      {children}
    </JobLine>
  )
}
