import { useState } from 'react'
import { ask } from '@/foundation/ask'
import { useAction } from '@/foundation/async/use-action'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { failureText } from '@/foundation/network/failure-text'
import { useStore } from '@/foundation/state/store'
import { withoutReversing } from '@/foundation/values/reversing-letters'
import { Choice } from '@/foundation/widgets/Choice'
import { IconTrash } from '@/foundation/widgets/icons'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { notifyMiniprogShow } from '../bridge/show-event'
import { useMiniprogServices } from '../miniprog-services'
import { forgetProgram } from '../offline/offline-cache'
import type { OpenProgram } from '../runner/open-program'
import type { MiniprogSettings } from '../service/records'
import { type MiniprogTranslate, miniprogHostLabel } from '../texts/use-miniprog-t'
import { JobRunList, TimerList } from './BackgroundWork'
import { MiniprogBackupList } from './BackupList'
import { MiniprogCapabilityList } from './CapabilityList'
import { MiniprogSecretsPanel } from './SecretsPanel'
import './settings.css'

interface SettingsTabProps {
  pkg: string
  program: OpenProgram
  /** `isOpen`: the user has waited for it, and not gone on to something else. */
  onDeleted: (isOpen: boolean) => void
  t: MiniprogTranslate
}

/** Everything that the user can see and change about one program. */
export function SettingsTab({ pkg, program, onDeleted, t }: SettingsTabProps) {
  const { client, cache } = useMiniprogServices()
  const { session, lists } = program
  const { report, grants, bundle } = useStore(session.store, (state) => state)
  const { settings, timers, jobs } = useStore(lists.store, (state) => state)
  const [isDeleting, setIsDeleting] = useState(false)

  const attempt = async (act: () => Promise<unknown>) => {
    try {
      await act()
    } catch (error) {
      program.toast(failureText(t, error))
    }
  }
  /** One after the other: on a slow line nobody should wonder whether to press once more. */
  const { busy, run } = useAction(attempt)

  async function takeSettings(changed: MiniprogSettings): Promise<void> {
    lists.change({ settings: changed })
    // The page may have waited for a key, and is there behind the settings.
    notifyMiniprogShow()
    await session.refreshReport()
  }

  async function clearTasks(): Promise<void> {
    if (!(await ask(t('miniprog.settings.clear_tasks_confirm')))) return
    const { runs, kept } = await client.clearTasks(pkg)
    await lists.refresh(['tasks'])
    program.toast(t('miniprog.settings.clear_tasks_done', { runs, kept }))
  }

  async function clearData(): Promise<void> {
    if (!(await ask(t('miniprog.settings.clear_data_confirm')))) return
    const { dataFiles } = await client.clearData(pkg)
    // The page still has the data in memory, and would write it back.
    program.beginAnew()
    program.toast(t('miniprog.settings.clear_data_done', { count: dataFiles }))
  }

  async function deleteProgram(keepData: boolean): Promise<void> {
    await client.deleteApp(pkg, keepData)
    const { isOpen } = program
    program.end()
    await forgetProgram(cache, pkg).catch(() => {})
    onDeleted(isOpen)
  }

  return (
    <div className="m-page m-program-settings">
      {report && (
        <Section
          title={t('miniprog.settings.capabilities', { host: miniprogHostLabel(report.host, t) })}
        >
          {report.items.length > 0 ? (
            <MiniprogCapabilityList items={report.items} t={t} />
          ) : (
            <Row title={t('miniprog.settings.capabilities_empty')} />
          )}
        </Section>
      )}
      {settings && settings.secrets.length > 0 && (
        <MiniprogSecretsPanel
          pkg={pkg}
          settings={settings}
          onChange={takeSettings}
          onToast={program.toast}
          t={t}
        />
      )}
      <MiniprogBackupList
        pkg={pkg}
        onRestored={() => program.beginAnew()}
        onToast={program.toast}
        t={t}
      />
      <TimerList
        timers={timers}
        busy={busy}
        onRemove={(name) =>
          run(async () => {
            await client.removeTimer(pkg, name)
            await lists.refresh(['timers'])
          })
        }
        t={t}
      />
      {jobs.length > 0 && <JobRunList runs={jobs} t={t} />}

      {settings && (
        <Section>
          <Choice
            label={t('miniprog.settings.orbel')}
            value={settings.orbelId ?? ''}
            options={[
              { value: '', label: t('miniprog.settings.orbel_none') },
              ...settings.orbels.map(({ id, name }) => ({ value: id, label: name })),
            ]}
            onChange={(id) =>
              attempt(async () =>
                takeSettings(await client.saveSettings(pkg, { orbelId: id || null })),
              )
            }
          />
          <Choice
            label={t('miniprog.settings.model')}
            value={settings.modelId ?? ''}
            options={[
              { value: '', label: 'Auto' },
              ...settings.models.map(({ name }) => ({ value: name, label: name })),
            ]}
            onChange={(name) =>
              attempt(async () =>
                lists.change({
                  settings: await client.saveSettings(pkg, { modelId: name || null }),
                }),
              )
            }
          />
        </Section>
      )}

      <Section title={t('miniprog.settings.grants')}>
        {grants.length === 0 && <Row title={t('miniprog.settings.grants_empty')} />}
        {grants.map(({ pathPrefix, access }) => (
          <Row
            key={pathPrefix}
            title={`${withoutReversing(pathPrefix)}/`}
            detail={t(access === 'write' ? 'miniprog.grant.write' : 'miniprog.grant.read')}
            end={
              <button
                type="button"
                className="m-button is-quiet is-danger is-small"
                disabled={busy}
                onClick={() =>
                  void run(async () => session.setGrants(await client.revoke(pkg, pathPrefix)))
                }
              >
                {t('miniprog.settings.revoke')}
              </button>
            }
          />
        ))}
      </Section>

      <Section title={t('miniprog.settings.manage')}>
        <Row
          title={t('miniprog.settings.clear_tasks')}
          disabled={busy}
          onClick={() => void run(clearTasks)}
        />
        <Row
          title={t('miniprog.settings.clear_data')}
          disabled={busy}
          onClick={() => void run(clearData)}
        />
        <Row
          title={t('miniprog.settings.delete')}
          icon={<IconTrash size={20} />}
          danger
          disabled={busy}
          onClick={() => setIsDeleting(true)}
        />
      </Section>
      {isDeleting && (
        <DeleteDialog
          name={bundle?.manifest.name || pkg}
          onCancel={() => setIsDeleting(false)}
          onDelete={(keepData) => {
            setIsDeleting(false)
            void run(() => deleteProgram(keepData))
          }}
          t={t}
        />
      )}
    </div>
  )
}

interface DeleteDialogProps {
  name: string
  onCancel: () => void
  onDelete: (keepData: boolean) => void
  t: MiniprogTranslate
}

/** One question with three answers: whoever backs out of it deletes nothing. */
function DeleteDialog({ name, onCancel, onDelete, t }: DeleteDialogProps) {
  return (
    <ModalDialog
      title={t('miniprog.settings.delete_confirm', { name })}
      onClose={onCancel}
      className="m-delete-program"
      actions={
        <>
          <button type="button" className="m-button" onClick={() => onDelete(true)}>
            {t('miniprog.settings.delete_only')}
          </button>
          <button type="button" className="m-button is-danger" onClick={() => onDelete(false)}>
            {t('miniprog.settings.delete_all')}
          </button>
          <button type="button" className="m-button is-quiet" onClick={onCancel}>
            {t('miniprog.cancel')}
          </button>
        </>
      }
    >
      {t('miniprog.settings.delete_keep_data')}
    </ModalDialog>
  )
}
