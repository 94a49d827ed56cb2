import { ask } from '@/foundation/ask'
import { scrolledByKeys } from '@/foundation/layout/keys-scroll'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { strangersName } from '@/foundation/values/strangers-name'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import type { MiniprogJobRun, MiniprogTimer } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'

interface TimerListProps {
  timers: MiniprogTimer[]
  busy: boolean
  onRemove: (name: string) => Promise<unknown>
  t: MiniprogTranslate
}

/** What the program does by itself, and when. */
export function TimerList({ timers, busy, onRemove, t }: TimerListProps) {
  const { dateTime } = useTimeFormat()
  const removeAsked = async (name: string) => {
    if (await ask(t('miniprog.timer.remove_confirm', { name: strangersName(name) })))
      await onRemove(name)
  }
  return (
    <Section title={t('miniprog.settings.timers')}>
      {timers.length === 0 && <Row title={t('miniprog.settings.timers_empty')} />}
      {timers.map(({ name, cron, tz, kind, job, goal, ...run }) => (
        <Row
          key={name}
          title={<code>{name}</code>}
          detail={
            <>
              <code>{cron}</code> · {tz}
              <br />
              {kind === 'job' ? t('miniprog.timer.job', { job: job ?? '' }) : goal}
              <br />
              {[
                run.nextRunAt && t('miniprog.timer.next', { time: dateTime(run.nextRunAt) }),
                run.lastRunAt && t('miniprog.timer.last', { time: dateTime(run.lastRunAt) }),
                run.lastStatus &&
                  t(`miniprog.${kind === 'job' ? 'job' : 'task'}.status.${run.lastStatus}`),
              ]
                .filter(Boolean)
                .join(' · ')}
              {run.lastError && <span className="m-background-error">{run.lastError}</span>}
            </>
          }
          end={
            <button
              type="button"
              className="m-button is-quiet is-danger is-small"
              disabled={busy}
              onClick={() => void removeAsked(name)}
            >
              {t('miniprog.timer.remove')}
            </button>
          }
        />
      ))}
    </Section>
  )
}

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
          {run.error && <p className="m-background-error">{run.error}</p>}
          {[run.resultPreview, run.logs?.join('\n')].map(
            (text, index) =>
              text && (
                // biome-ignore lint/suspicious/noArrayIndexKey: the result, then what was logged
                <pre key={index} ref={scrolledByKeys}>
                  {text}
                </pre>
              ),
          )}
        </details>
      ))}
    </Section>
  )
}
