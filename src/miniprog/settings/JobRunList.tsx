import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Section } from '@/foundation/widgets/Section'
import type { MiniprogJobRun } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'

const SHOWN_RUNS = 10

/** What ran in the background lately; each run unfolds to what it said. */
export function JobRunList({ runs, t }: { runs: MiniprogJobRun[]; t: MiniprogTranslate }) {
  const { dateTime } = useTimeFormat()
  return (
    <Section title={t('miniprog.settings.job_runs')}>
      {runs.slice(0, SHOWN_RUNS).map(({ id, job, createdAt, timerName, durationMs, ...run }) => (
        <details key={id} className="m-row m-job-run">
          <summary>
            <span className="m-row-texts">
              <code className="m-row-title">jobs/{job}.js</code>
              <span className="m-row-detail">
                {dateTime(createdAt)} ·{' '}
                {timerName
                  ? t('miniprog.job.by_timer', { name: timerName })
                  : t('miniprog.job.by_page')}{' '}
                · {(durationMs / 1000).toFixed(1)}s
              </span>
            </span>
            <span className={run.status === 'ok' ? 'm-tag' : 'm-tag is-failed'}>
              {t(`miniprog.job.status.${run.status}`)}
            </span>
          </summary>
          {run.error && <p className="m-settings-error">{run.error}</p>}
          {run.resultPreview && <pre>{run.resultPreview}</pre>}
          {run.logs && run.logs.length > 0 && <pre>{run.logs.join('\n')}</pre>}
        </details>
      ))}
    </Section>
  )
}
