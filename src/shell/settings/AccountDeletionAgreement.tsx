import { useClient } from '@/client/ClientProvider'
import { tell } from '@/foundation/ask'
import { useAction } from '@/foundation/async/use-action'
import { useI18n } from '@/foundation/i18n/I18nProvider'
import { failureText } from '@/foundation/network/failure-text'
import { IconFile } from '@/foundation/widgets/icons'
import type { AccountDeletionProps } from './AccountDeletionScreen'

/** Read and agreed to before the request goes out. */
export function AccountDeletionAgreement({ deletion, onScreenChange }: AccountDeletionProps) {
  const { t, locale } = useI18n()
  const client = useClient()
  const submit = useAction(async () => {
    const answer = await client.requestAccountDeletion({
      confirm: 'DELETE',
      locale: locale.resolved,
    })
    if (!answer.ok) {
      await tell(failureText(t, answer.error) || t('settings.privacy.delete_error'))
      return
    }
    deletion.setData(answer.request)
    await tell(t('settings.privacy.delete_submit_success'))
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
