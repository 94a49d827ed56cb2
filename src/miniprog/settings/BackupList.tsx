import { useState } from 'react'
import { ask } from '@/foundation/ask'
import { useAction } from '@/foundation/async/use-action'
import { useLoad } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import { useTimeFormat } from '@/foundation/time/use-time-format'
import { Row } from '@/foundation/widgets/Row'
import { Section } from '@/foundation/widgets/Section'
import { useMiniprogServices } from '../miniprog-services'
import type { MiniprogBackup } from '../service/records'
import type { MiniprogTranslate } from '../texts/use-miniprog-t'

/** At first: the last good one may be behind many that were made while looking for it. */
const SHOWN_BACKUPS = 12

interface MiniprogBackupListProps {
  pkg: string
  onRestored: () => void
  onToast: (text: string) => void
  t: MiniprogTranslate
}

export function MiniprogBackupList({ pkg, onRestored, onToast, t }: MiniprogBackupListProps) {
  const { client } = useMiniprogServices()
  const { dateTime } = useTimeFormat()
  const common = useI18n().t
  const [mostShown, setMostShown] = useState(SHOWN_BACKUPS)
  const { data, error, reload } = useLoad(pkg, () => client.backups(pkg))
  const backups = data?.backups ?? []
  const action = useAction(async (act: () => Promise<string>) => {
    try {
      onToast(await act())
    } catch (error) {
      onToast(failureText(t, error))
    }
    await reload()
  })

  async function restore({ path, at }: MiniprogBackup): Promise<void> {
    const question = t('miniprog.settings.backup_restore_confirm', { time: dateTime(at) })
    if (!(await ask(question))) return
    await action.run(async () => {
      const { version } = await client.restoreBackup(path)
      onRestored()
      return t('miniprog.settings.backup_restored', { version })
    })
  }
  const backUp = async () => {
    await client.backupNow(pkg)
    return t('miniprog.settings.backup_saved')
  }

  return (
    <Section title={t('miniprog.settings.backups')} note={t('miniprog.settings.backups_hint')}>
      {error && <Row title={error} />}
      {!error && backups.length === 0 && (
        <Row title={data ? t('miniprog.settings.backups_empty') : '…'} />
      )}
      {backups.slice(0, mostShown).map((backup) => (
        <Row
          key={backup.path}
          title={dateTime(backup.at)}
          detail={`${t(`miniprog.settings.backup_reason.${backup.reason}`)} · ${Math.round(backup.size / 1024)} KB`}
          end={
            <button
              type="button"
              className="m-button is-quiet is-small"
              disabled={action.busy}
              onClick={() => void restore(backup)}
            >
              {t('miniprog.settings.backup_restore')}
            </button>
          }
        />
      ))}
      {backups.length > mostShown && (
        <Row
          title={common('common.more')}
          value={backups.length - mostShown}
          onClick={() => setMostShown(Number.POSITIVE_INFINITY)}
        />
      )}
      <Row
        title={t('miniprog.settings.backup_now')}
        disabled={action.busy}
        onClick={() => void action.run(backUp)}
      />
    </Section>
  )
}
