import type { CloudJob } from '@/api/chat/cloud-chat-records'
import { ask } from '@/foundation/ask'
import { useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { isTextKey } from '@/foundation/i18n/translate'
import { failureText } from '@/foundation/network/failure-text'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'

type CloudJobControl = 'pause' | 'cancel' | 'start'

interface CloudJobsSectionProps {
  running: CloudJob[]
  recent: CloudJob[]
  onOpenResult?: (messageId: string) => void
  onResume?: (jobId: string) => Promise<unknown>
  onControl?: (jobId: string, action: CloudJobControl) => Promise<unknown>
}

/** What an agent does in the background. For now without its progress and how long it takes. */
export function CloudJobsSection({
  running,
  recent,
  onOpenResult,
  onResume,
  onControl,
}: CloudJobsSectionProps) {
  const { t } = useI18n()
  const action = useAction((act: () => Promise<unknown>) => act())
  if (running.length + recent.length === 0) return null

  const nameOf = ({ summary, kind }: CloudJob) =>
    summary?.trim() ||
    t(kind === 'vm-command' ? 'cloud_jobs.kind.vm_command' : 'cloud_jobs.default_label')

  const stateOf = ({ status }: CloudJob) => {
    const key = `cloud_jobs.state.${status}`
    if (isTextKey(key)) return t(key)
    return t(status === 'queued' ? 'cloud_jobs.queued' : 'cloud_jobs.running')
  }

  const endJob = async (job: CloudJob) => {
    if (await ask(t('cloud_jobs.cancel_confirm', { name: nameOf(job) }))) {
      await onControl?.(job.id, 'cancel')
    }
  }

  const button = (key: 'pause' | 'start' | 'resume' | 'cancel', act: () => Promise<unknown>) => (
    <button
      type="button"
      className="m-button is-small is-quiet"
      disabled={action.busy}
      onClick={() => void action.run(act)}
    >
      {t(`cloud_jobs.action.${key}`)}
    </button>
  )

  return (
    <Section
      title={`${t('cloud_jobs.section')} (${running.length + recent.length})`}
      note={
        action.error !== null && (failureText(t, action.error) || t('cloud_jobs.action_failed'))
      }
    >
      {running.map((job) => (
        <Row
          key={job.id}
          title={nameOf(job)}
          detail={stateOf(job)}
          end={
            onControl &&
            !job.pendingControl && (
              <>
                {button('pause', async () => onControl(job.id, 'pause'))}
                {button('cancel', () => endJob(job))}
              </>
            )
          }
        />
      ))}
      {recent.map((job) => {
        const { id, status, canResume, resultMessageId } = job
        const openResult =
          resultMessageId && onOpenResult ? () => onOpenResult(resultMessageId) : undefined
        return (
          <Row
            key={id}
            title={nameOf(job)}
            detail={stateOf(job)}
            onClick={openResult}
            end={
              <>
                {onControl &&
                  status === 'paused' &&
                  button('start', async () => onControl(id, 'start'))}
                {onResume && canResume && button('resume', async () => onResume(id))}
              </>
            }
          />
        )
      })}
    </Section>
  )
}
