import { useState } from 'react'
import { isFinishedOnceTimer, type TimerListEntry } from '@/api/orbels/cloud-timers'
import { useClient } from '@/client/ClientProvider'
import { useLoad } from '@/foundation/async/use-load'
import { usePolling } from '@/foundation/async/use-polling'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Banner } from '@/foundation/widgets/Banner'
import { IconBell } from '@/foundation/widgets/icons'
import { Placeholder } from '@/foundation/widgets/Placeholder'
import { failReadably } from '../cloud-orbel-error-text'
import { AvatarMarkById } from '../faces/avatar/OrbelAvatarMark'
import { useRowActions } from '../use-row-actions'
import { describeTimerSchedule } from './timer-schedule-text'
import './reminders.css'

const REMINDERS_REFRESH_MS = 30_000

const cloudTimerKey = ({ id, orbel }: TimerListEntry) => `${orbel.id}:${id}`

/** What is over stands last: with the weeks, it becomes most of the list. */
const inOrder = (timers: TimerListEntry[]) => [
  ...timers.filter((timer) => !isFinishedOnceTimer(timer)),
  ...timers.filter(isFinishedOnceTimer).reverse(),
]

interface RemindersPanelProps {
  onOpenChat: (timer: TimerListEntry) => void
}

/** What the orbels will remind the user of. New reminders are made in chat. */
export function RemindersPanel({ onOpenChat }: RemindersPanelProps) {
  const { t } = useI18n()
  const client = useClient()
  const { data, status, error, loading, reload, update } = useLoad('timers', () =>
    client.listCloudTimers().catch(failReadably(t)),
  )
  const [armed, setArmed] = useState<string | null>(null)
  const actions = useRowActions()
  // The time begins anew after each action, so that a failure can be read before it goes.
  usePolling(
    async (signal) => {
      await reload()
      if (!signal.aborted) actions.reset()
    },
    actions.busy ? null : REMINDERS_REFRESH_MS,
  )

  const run = (timer: TimerListEntry, change: () => Promise<unknown>) =>
    actions.run(cloudTimerKey(timer), async () => {
      await change().catch(failReadably(t))
      await reload()
    })

  /** Shows the change at once: an older list that is still on its way must not undo it. */
  const show = (timer: TimerListEntry, changed: TimerListEntry[]) =>
    update((all) =>
      all.flatMap((known) => (cloudTimerKey(known) === cloudTimerKey(timer) ? changed : [known])),
    )

  const toggle = (timer: TimerListEntry) =>
    run(timer, async () => {
      const changed = await client.setCloudTimerEnabled(timer.orbel.id, timer.id, !timer.enabled)
      show(timer, [{ ...changed, orbel: timer.orbel }])
    })
  const remove = (timer: TimerListEntry) => {
    setArmed(null)
    void run(timer, async () => {
      await client.deleteCloudTimer(timer.orbel.id, timer.id)
      show(timer, [])
    })
  }
  const retry = () => {
    actions.reset()
    void reload()
  }

  const detail = actions.error ?? error
  return (
    <>
      {detail && (
        <div className="m-reminders-problem">
          <Banner
            tone="danger"
            action={
              <button
                type="button"
                className="m-button is-small"
                disabled={loading}
                onClick={retry}
              >
                {t('reminders.retry')}
              </button>
            }
          >
            {t('reminders.error', { detail })}
          </Banner>
        </div>
      )}
      {status === 'unknown' && <Placeholder>{t('reminders.loading')}</Placeholder>}
      {data?.length === 0 && (
        <Placeholder icon={<IconBell size={24} />}>{t('reminders.empty')}</Placeholder>
      )}
      {data && data.length > 0 && (
        <ul className="m-card">
          {inOrder(data).map((timer) => (
            <Reminder
              key={cloudTimerKey(timer)}
              timer={timer}
              busy={actions.isBusy(cloudTimerKey(timer))}
              armed={armed === cloudTimerKey(timer)}
              onArm={(isArmed) => setArmed(isArmed ? cloudTimerKey(timer) : null)}
              onOpenChat={() => onOpenChat(timer)}
              onToggle={() => void toggle(timer)}
              onRemove={() => remove(timer)}
            />
          ))}
        </ul>
      )}
    </>
  )
}

interface ReminderProps {
  timer: TimerListEntry
  busy: boolean
  /** The next press of "delete" is meant. */
  armed: boolean
  onArm: (armed: boolean) => void
  onOpenChat: () => void
  onToggle: () => void
  onRemove: () => void
}

function Reminder({ timer, busy, armed, onArm, ...actions }: ReminderProps) {
  const { t } = useI18n()
  const format = useTimeFormat()
  const { enabled, nextRunAt, lastRunAt, orbel } = timer
  const isFinished = isFinishedOnceTimer(timer)
  const when = [
    describeTimerSchedule(timer, t),
    enabled && nextRunAt && t('reminders.next', { when: format.dateTime(nextRunAt) }),
    !enabled && lastRunAt && t('reminders.last', { when: format.dateTime(lastRunAt) }),
    isFinished ? t('reminders.completed') : !enabled && t('reminders.paused'),
  ]
  const button = (
    key: 'open_chat' | 'pause' | 'resume' | 'delete' | 'delete_confirm' | 'cancel',
  ) => ({
    type: 'button' as const,
    className: 'm-button is-small is-quiet',
    disabled: busy,
    children: t(`reminders.${key}`),
  })

  return (
    <li className={`m-reminder ${enabled ? '' : 'is-resting'}`}>
      <AvatarMarkById avatarId={orbel.avatarId ?? ''} size={32} />
      <div className="m-reminder-texts">
        <p>{orbel.name}</p>
        <h3>{timer.name}</h3>
        <p>{when.filter(Boolean).join(' · ')}</p>
        {!orbel.timersEnabled && <p>{t('reminders.orbel_timers_off')}</p>}
        <div className="m-reminder-actions">
          {armed ? (
            <>
              <button
                {...button('delete_confirm')}
                className="m-button is-small is-danger"
                onClick={actions.onRemove}
              />
              <button {...button('cancel')} onClick={() => onArm(false)} />
            </>
          ) : (
            <>
              <button {...button('open_chat')} onClick={actions.onOpenChat} />
              {!isFinished && (
                <button {...button(enabled ? 'pause' : 'resume')} onClick={actions.onToggle} />
              )}
              <button {...button('delete')} onClick={() => onArm(true)} />
            </>
          )}
        </div>
      </div>
    </li>
  )
}
