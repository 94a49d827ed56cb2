import { useState } from 'react'
import { ask } from '@/foundation/ask'
import { useAction } from '@/foundation/async/use-action'
import { useLoad } from '@/foundation/async/use-load'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Banner } from '@/foundation/widgets/Banner'
import { Choice } from '@/foundation/widgets/Choice'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { TextField } from '@/foundation/widgets/TextField'
import { useMiniprogServices } from '../miniprog-services'
import { isMiniprogLoginRequired } from '../service/client-error'
import type { MiniprogBackupSchedule, MiniprogPublisher } from '../service/records'
import { type MiniprogTranslate, useMiniprogT } from '../texts/use-miniprog-t'
import './settings.css'

const MINIPROG_BACKUP_KEEP_CHOICES = [3, 7, 14, 30]
const LONGEST_HANDLE = 30

interface MiniprogSettingsPanelProps {
  /** `mobile` leaves the title to the bar above. */
  variant?: 'desktop' | 'mobile'
}

/** What holds for all mini programs of the account: who publishes them, and their backups. */
export function MiniprogSettingsPanel({ variant = 'desktop' }: MiniprogSettingsPanelProps) {
  const t = useMiniprogT()
  const { client } = useMiniprogServices()
  const [needsLogin, setNeedsLogin] = useState(false)
  const [notice, setNotice] = useState<string | null>(null)
  const loaded = useLoad('miniprog-settings', async () => {
    try {
      const [publisher, { schedule, backups }] = await Promise.all([
        client.publisher(),
        client.backups(),
      ])
      setNeedsLogin(false)
      return { publisher, schedule, backupCount: backups.length }
    } catch (error) {
      setNeedsLogin(isMiniprogLoginRequired(error))
      throw error
    }
  })
  const action = useAction(async (act: () => Promise<string | undefined>) => {
    setNotice(null)
    setNotice((await act()) ?? null)
  })
  const { data, setData, reload } = loaded
  const busy = action.busy
  const error = action.error ?? loaded.error

  if (needsLogin) return <Placeholder>{t('miniprog.login_required')}</Placeholder>

  const rename = async (handle: string) => {
    if (!data || !(await ask(t('settings.miniprog.handle_confirm', { handle })))) return
    await action.run(async () => {
      const publisher = await client.setPublisher(handle)
      setData({ ...data, publisher })
      return t('settings.miniprog.handle_saved', { namespace: publisher.namespace })
    })
  }
  const changeSchedule = (change: Partial<MiniprogBackupSchedule>) =>
    void action.run(async () => {
      const schedule = await client.saveBackupSchedule(change)
      if (data) setData({ ...data, schedule })
      return undefined
    })
  const backUpAll = () =>
    void action.run(async () => {
      const { backedUp = [], skipped = 0, errors = [] } = await client.backupNow()
      await reload()
      const done = t('settings.miniprog.backup_done', { done: backedUp.length, skipped })
      if (errors.length === 0) return done
      return `${done} ${t('settings.miniprog.backup_failed', { errors: errors.join('; ') })}`
    })

  return (
    <>
      {variant === 'desktop' && <h1>{t('settings.miniprog')}</h1>}
      {error && (
        <Banner
          tone="danger"
          action={
            loaded.status === 'failed' && (
              <button
                type="button"
                className="m-button is-small"
                disabled={loaded.loading}
                onClick={() => void reload()}
              >
                {t('miniprog.retry')}
              </button>
            )
          }
        >
          {error}
        </Banner>
      )}
      {notice && <Banner tone="success">{notice}</Banner>}
      {!data && !error && <Placeholder>{t('miniprog.loading')}</Placeholder>}

      <Section
        title={t('settings.miniprog.publisher')}
        note={t('settings.miniprog.publisher_lede', {
          namespace: data?.publisher.namespace ?? 'u.…',
        })}
      >
        {data && (
          <HandleForm
            key={data.publisher.handle}
            publisher={data.publisher}
            busy={busy}
            onSubmit={(handle) => void rename(handle)}
            t={t}
          />
        )}
      </Section>

      <Section title={t('settings.miniprog.backup')} note={t('settings.miniprog.backup_lede')}>
        {data && (
          <BackupSchedule
            {...data}
            busy={busy}
            onChange={changeSchedule}
            onBackUp={backUpAll}
            t={t}
          />
        )}
      </Section>
    </>
  )
}

interface HandleFormProps {
  publisher: MiniprogPublisher
  busy: boolean
  onSubmit: (handle: string) => void
  t: MiniprogTranslate
}

function HandleForm({ publisher, busy, onSubmit, t }: HandleFormProps) {
  const { handle, canChange, formerHandle } = publisher
  const [typed, setTyped] = useState(handle)
  const wanted = typed.trim().toLowerCase()
  return (
    <form
      className="m-handle-form"
      onSubmit={(event) => {
        event.preventDefault()
        if (wanted && wanted !== handle) onSubmit(wanted)
      }}
    >
      <TextField
        label={t('settings.miniprog.handle')}
        hint={
          canChange
            ? t('settings.miniprog.handle_once')
            : t('settings.miniprog.handle_locked', { former: formerHandle ?? '' })
        }
        value={typed}
        maxLength={LONGEST_HANDLE}
        disabled={busy || !canChange}
        spellCheck={false}
        autoCapitalize="none"
        autoCorrect="off"
        // Only shown so: another text in the field would double a word that is being composed.
        style={{ textTransform: 'lowercase' }}
        onChange={(event) => setTyped(event.target.value)}
        end={
          canChange && (
            <button
              type="submit"
              className="m-button is-primary"
              disabled={busy || !wanted || wanted === handle}
            >
              {t('settings.miniprog.handle_submit')}
            </button>
          )
        }
      />
    </form>
  )
}

interface BackupScheduleProps {
  schedule: MiniprogBackupSchedule
  backupCount: number
  busy: boolean
  onChange: (change: Partial<MiniprogBackupSchedule>) => void
  onBackUp: () => void
  t: MiniprogTranslate
}

function BackupSchedule({
  schedule,
  backupCount,
  busy,
  onChange,
  onBackUp,
  t,
}: BackupScheduleProps) {
  const { dateTime } = useTimeFormat()
  const { enabled, every, keep, lastRunAt, nextRunAt, lastError } = schedule
  const choices = [...new Set([...MINIPROG_BACKUP_KEEP_CHOICES, keep])].sort((a, b) => a - b)
  const facts = [
    lastRunAt
      ? t('settings.miniprog.last_run', { time: dateTime(lastRunAt) })
      : t('settings.miniprog.never_run'),
    enabled && nextRunAt && t('settings.miniprog.next_run', { time: dateTime(nextRunAt) }),
    t('settings.miniprog.backup_count', { count: backupCount }),
  ]
  return (
    <>
      <Row
        title={t('settings.miniprog.backup_enable')}
        checked={enabled}
        disabled={busy}
        onClick={() => onChange({ enabled: !enabled })}
      />
      <Choice
        label={t('settings.miniprog.backup_every')}
        value={every}
        disabled={busy || !enabled}
        options={[
          { value: 'day', label: t('settings.miniprog.every_day') },
          { value: 'week', label: t('settings.miniprog.every_week') },
        ]}
        onChange={(value) => onChange({ every: value === 'week' ? 'week' : 'day' })}
      />
      <Choice
        label={t('settings.miniprog.backup_keep')}
        value={String(keep)}
        disabled={busy || !enabled}
        options={choices.map((n) => ({
          value: String(n),
          label: t('settings.miniprog.keep_n', { n }),
        }))}
        onChange={(value) => onChange({ keep: Number(value) })}
      />
      <Row
        title={t(busy ? 'settings.miniprog.working' : 'settings.miniprog.backup_now')}
        detail={
          <>
            {facts.filter(Boolean).join(' · ')}
            {lastError && <span className="m-background-error">{lastError}</span>}
          </>
        }
        disabled={busy}
        onClick={onBackUp}
      />
    </>
  )
}
