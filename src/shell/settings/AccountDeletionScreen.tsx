import { type AccountDeletionRequest, formatDeletionDate } from '@/api/account/deletion'
import { useClient } from '@/client/ClientProvider'
import { alertUser, ask } from '@/foundation/ask'
import { useAction } from '@/foundation/async/use-action'
import type { Loaded } from '@/foundation/async/use-load'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import { IconFile } from '@/foundation/widgets/icons'
import { NetworkError } from '@/foundation/widgets/NetworkError'
import { Placeholder } from '@/foundation/widgets/Placeholder'

interface AccountDeletionProps<Screen> {
  /** The request that is pending, if any. */
  data: { deletion: Loaded<AccountDeletionRequest | null> }
  onScreenChange: (screen: Screen) => void
}

export function AccountDeletionScreen({
  data: { deletion },
  onScreenChange,
}: AccountDeletionProps<'root' | 'delete-account-agreement'>) {
  const { t } = useI18n()
  if (deletion.status === 'failed') return <NetworkError onRetry={() => void deletion.reload()} />
  if (deletion.status === 'unknown') return <Placeholder>{t('orbels.details.loading')}</Placeholder>
  return deletion.data ? (
    <PendingDeletion
      request={deletion.data}
      onWithdrawn={() => {
        deletion.setData(null)
        onScreenChange('root')
      }}
    />
  ) : (
    <DeletionExplained onApply={() => onScreenChange('delete-account-agreement')} />
  )
}

interface PendingDeletionProps {
  request: AccountDeletionRequest
  onWithdrawn: () => void
}

function PendingDeletion({ request, onWithdrawn }: PendingDeletionProps) {
  const { t, locale } = useI18n()
  const client = useClient()
  const date = formatDeletionDate(request.scheduledDeleteAt ?? request.cancelUntil, locale.resolved)
  const withdraw = useAction(async () => {
    if (!(await ask(t('settings.privacy.delete_pending_cancel_confirm')))) return
    const answer = await client.cancelAccountDeletionRequest()
    if (!answer.ok) {
      await alertUser(failureText(t, answer.error) || t('settings.privacy.delete_error'))
      return
    }
    await alertUser(t('settings.privacy.delete_cancel_success'))
    onWithdrawn()
  })

  return (
    <article className="m-settings-text">
      <h2>{t('settings.privacy.delete_pending_title')}</h2>
      <p>{t('settings.privacy.delete_pending_body', { date })}</p>
      <button
        type="button"
        className="m-button is-primary is-wide"
        disabled={withdraw.busy}
        onClick={() => void withdraw.run()}
      >
        {t(
          withdraw.busy
            ? 'settings.privacy.delete_pending_cancelling'
            : 'settings.privacy.delete_pending_cancel',
        )}
      </button>
    </article>
  )
}

const FOUR = [1, 2, 3, 4] as const

function DeletionExplained({ onApply }: { onApply: () => void }) {
  const { t } = useI18n()
  return (
    <article className="m-settings-text">
      <h2>{t('settings.privacy.delete_heading')}</h2>
      <ul>
        {FOUR.map((number) => (
          <li key={number}>{t(`settings.privacy.delete_intro_${number}`)}</li>
        ))}
      </ul>
      <ol>
        {FOUR.map((number) => (
          <li key={number}>
            <strong>{t(`settings.privacy.delete_consequence_${number}_title`)}</strong>
            <p>{t(`settings.privacy.delete_consequence_${number}_body`)}</p>
          </li>
        ))}
      </ol>
      <button type="button" className="m-button is-danger is-wide" onClick={onApply}>
        {t('settings.privacy.delete_apply')}
      </button>
    </article>
  )
}

/** Read and agreed to before the request goes out. */
export function AccountDeletionAgreement({
  data: { deletion },
  onScreenChange,
}: AccountDeletionProps<'delete-account'>) {
  const { t, locale } = useI18n()
  const client = useClient()
  const submit = useAction(async () => {
    const answer = await client.requestAccountDeletion({
      confirm: 'DELETE',
      locale: locale.resolved,
    })
    if (!answer.ok) {
      await alertUser(failureText(t, answer.error) || t('settings.privacy.delete_error'))
      return
    }
    deletion.setData(answer.request)
    await alertUser(t('settings.privacy.delete_submit_success'))
    onScreenChange('delete-account')
  })

  return (
    <article className="m-settings-text">
      <h2>
        <IconFile kind="text" size={22} /> {t('settings.privacy.delete_agreement_heading')}
      </h2>
      <p className="m-settings-updated">{t('settings.privacy.delete_agreement_updated')}</p>
      <h3>{t('settings.privacy.delete_agreement_important')}</h3>
      <p>{t('settings.privacy.delete_agreement_body')}</p>
      <button
        type="button"
        className="m-button is-danger is-wide"
        disabled={submit.busy}
        onClick={() => void submit.run()}
      >
        {t(submit.busy ? 'settings.privacy.delete_submitting' : 'settings.privacy.delete_confirm')}
      </button>
      <button
        type="button"
        className="m-button is-wide"
        disabled={submit.busy}
        onClick={() => onScreenChange('delete-account')}
      >
        {t('settings.privacy.delete_cancel')}
      </button>
    </article>
  )
}
