import { useClient } from '@/client/ClientProvider'
import { useAction } from '@/foundation/async/use-action'
import { ModalDialog } from '@/foundation/dialogs/ModalDialog'
import { useI18n } from '@/foundation/i18n/I18nProvider'

/** The server no longer accepts the sign-in; notes and local chats can still be read. */
export function SessionExpiredDialog({ onStay }: { onStay: () => void }) {
  const { t } = useI18n()
  const client = useClient()
  const signOut = useAction(() => client.logout())
  return (
    <ModalDialog
      title={t('auth.session_expired.title')}
      busy={signOut.busy}
      onClose={onStay}
      comesByItself
      actions={
        <>
          <button type="button" className="m-button" disabled={signOut.busy} onClick={onStay}>
            {t('auth.session_expired.cancel')}
          </button>
          <button
            type="button"
            className="m-button is-primary"
            disabled={signOut.busy}
            onClick={signOut.run}
          >
            {t('auth.session_expired.confirm')}
          </button>
        </>
      }
    >
      {t('auth.session_expired.message')}
    </ModalDialog>
  )
}
