import { ask } from '@/foundation/ask'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import type { MiniprogTimer } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'

interface TimerListProps {
  timers: MiniprogTimer[]
  onRemove: (name: string) => Promise<void>
  t: MiniprogTranslate
}

/** What the program does by itself, and when. */
export function TimerList({ timers, onRemove, t }: TimerListProps) {
  const { dateTime } = useTimeFormat()
  const removeAsked = async (name: string) => {
    if (await ask(t('miniprog.timer.remove_confirm', { name }))) await onRemove(name)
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
              {run.lastError && <span className="m-settings-error">{run.lastError}</span>}
            </>
          }
          end={
            <button
              type="button"
              className="m-button is-quiet is-danger is-small"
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
